import { classNames } from "./class-names.ts";
import { Icon, type IconName } from "./icon.tsx";

export interface FileButtonProps {
  readonly label: string;
  readonly icon: IconName;
  readonly iconOnly?: boolean;
  readonly accept?: string;
  readonly multiple?: boolean;
  readonly disabled?: boolean;
  readonly onFiles: (files: readonly File[]) => void;
  readonly className?: string;
}

/** A file field in the clothes of a button. */
export function FileButton({
  label,
  icon,
  iconOnly,
  accept,
  multiple,
  disabled,
  onFiles,
  className,
}: FileButtonProps) {
  return (
    <span
      className={classNames(
        "btn btn-file",
        iconOnly ? "btn-icon btn-ghost" : "btn-secondary",
        disabled && "is-disabled",
        className,
      )}
      title={iconOnly ? label : undefined}
    >
      <Icon name={icon} size={iconOnly ? 18 : 16} />
      {!iconOnly && label}
      <input
        type="file"
        aria-label={label}
        title={iconOnly ? label : ""} // or the browser's own "no file chosen" shows
        accept={accept}
        multiple={multiple}
        disabled={disabled}
        onChange={({ currentTarget }) => {
          const files = Array.from(currentTarget.files ?? []);
          currentTarget.value = ""; // so that the same file can be picked again
          if (files.length > 0) onFiles(files);
        }}
      />
    </span>
  );
}
