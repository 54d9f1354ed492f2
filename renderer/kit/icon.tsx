/*
 * Maps the app's own icon names to lucide-react drawings and renders one of them with a uniform
 * stroke. Callers ask by purpose, so a drawing is exchanged in one place, and two names may share
 * one, as next and forward both give ArrowRight.
 */
import {
  AppWindow,
  ArrowLeft,
  ArrowRight,
  ArrowUp,
  Bookmark,
  Briefcase,
  Check,
  ChevronDown,
  ChevronRight,
  ChevronsUpDown,
  CircleCheck,
  CircleUserRound,
  Clock,
  Compass,
  Copy,
  Ellipsis,
  ExternalLink,
  FileText,
  FolderOpen,
  FolderPlus,
  Globe,
  Heart,
  HeartPulse,
  History,
  House,
  ImagePlus,
  Info,
  LifeBuoy,
  Lightbulb,
  ListFilter,
  Megaphone,
  MessageCircle,
  MessageSquareText,
  OctagonAlert,
  PanelLeft,
  Paperclip,
  Pencil,
  Play,
  Plus,
  RefreshCw,
  Repeat2,
  RotateCw,
  Search,
  Settings,
  Share2,
  ShieldQuestionMark,
  SlidersHorizontal,
  Square,
  Star,
  ThumbsUp,
  Trash2,
  TriangleAlert,
  WandSparkles,
  X,
  type LucideIcon,
} from "lucide-react";

/** The drawing of each name: the only way a screen or control asks for one. */
export const ICONS = {
  home: House,
  compass: Compass,
  projects: Briefcase,
  posting: Megaphone,
  accounts: CircleUserRound,
  settings: Settings,
  feedback: LifeBuoy,
  health: HeartPulse,
  chat: MessageSquareText,
  savePoints: History,
  approval: ShieldQuestionMark,
  preview: AppWindow,
  reload: RotateCw,
  close: X,
  attach: Paperclip,
  send: ArrowUp,
  stop: Square,
  add: Plus,
  next: ArrowRight,
  back: ArrowLeft,
  chevronDown: ChevronDown,
  chevronRight: ChevronRight,
  chevronsUpDown: ChevronsUpDown,
  check: Check,
  info: Info,
  tip: Lightbulb,
  imageAdd: ImagePlus,
  imageGenerate: WandSparkles,
  schedule: Clock,
  refresh: RefreshCw,
  ok: CircleCheck,
  warn: TriangleAlert,
  error: OctagonAlert,
  folderOpen: FolderOpen,
  file: FileText,
  folderPlus: FolderPlus,
  panelLeft: PanelLeft,
  forward: ArrowRight,
  search: Search,
  filter: ListFilter,
  external: ExternalLink,
  copy: Copy,
  remove: Trash2,
  rename: Pencil,
  bufferSettings: SlidersHorizontal,
  globe: Globe,
  play: Play,
  like: ThumbsUp,
  comment: MessageCircle,
  repost: Repeat2,
  share: Share2,
  heart: Heart,
  bookmark: Bookmark,
  more: Ellipsis,
  star: Star,
} as const satisfies Readonly<Record<string, LucideIcon>>;

/**
 * Follows the table's keys: satisfies checks the values but keeps the keys literal, where a Record
 * annotation would widen them to string. A removed entry therefore shows as a type error wherever
 * its name is still used.
 */
export type IconName = keyof typeof ICONS;

export interface IconProps {
  readonly name: IconName;
  /** Pixels: 16, 18 or 20. */
  readonly size?: number;
  readonly className?: string;
}

/** Always beside words or inside a named control, so it says nothing itself. */
export function Icon({ name, size = 16, className }: IconProps) {
  // Capitalised because JSX takes a lowercase tag for an HTML element. With absoluteStrokeWidth
  // the line stays 1.5 pixels at any size: at 16 it is 1.5 × 24 / 16 = 2.25 units of the 24 unit
  // grid.
  const Glyph = ICONS[name];
  return (
    <Glyph
      size={size}
      strokeWidth={1.5}
      absoluteStrokeWidth
      className={className ? `icon ${className}` : "icon"}
      aria-hidden
    />
  );
}
