/*
 * Translates between a task's spec and the XML of the Windows task scheduler. Writing checks the
 * program, the time and the arguments first and throws on a bad one, so no partial definition is
 * returned. Reading searches for single elements by name instead of parsing the document, and
 * gives null for a text that is not there. Both directions share one table of escapes, applied in
 * opposite orders.
 */
import type { ScheduledTaskInfo, TaskSpec } from "../port.ts";

/** The first day of every daily trigger. */
const DAILY_START_DATE = "2026-01-01";

const NAMESPACE = "http://schemas.microsoft.com/windows/2004/02/mit/task";
/**
 * Two digits each, from 00:00 to 23:59; "7:30" and "24:00" do not fit.
 */
const CLOCK = "(?:[01]\\d|2[0-3]):[0-5]\\d";
const DAILY = new RegExp(`^${CLOCK}$`);
const ONCE = new RegExp(`^\\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\\d|3[01])T${CLOCK}$`);

/** The task in the scheduler's own format: run as the signed-in user, never elevated, never twice at once. */
export function wakeTaskXml(spec: TaskSpec): string {
  // Requires a drive letter, a colon and a backslash, which refuses network paths and forward
  // slashes.
  if (!/^[A-Za-z]:\\/.test(spec.exe)) throw new Error("invalid_task_exe");
  const trigger = triggerXml(spec.time);
  const line = spec.args.map(quoteArg).join(" ");
  // The declaration says UTF-16, so whoever stores this string must encode it that way;
  // encodeTaskXml does so for registration.
  return [
    `<?xml version="1.0" encoding="UTF-16"?>`,
    `<Task version="1.4" xmlns="${NAMESPACE}">`,
    `  <RegistrationInfo>${element("URI", spec.name)}</RegistrationInfo>`,
    `  <Triggers>${trigger}</Triggers>`,
    `  <Principals><Principal id="Author">` +
      (spec.userId === undefined ? "" : element("UserId", spec.userId)) +
      element("LogonType", "InteractiveToken") +
      element("RunLevel", "LeastPrivilege") +
      `</Principal></Principals>`,
    `  <Settings>` +
      element("MultipleInstancesPolicy", "IgnoreNew") +
      element("DisallowStartIfOnBatteries", "false") +
      element("StopIfGoingOnBatteries", "false") +
      element("StartWhenAvailable", String(spec.startWhenAvailable === true)) +
      element("WakeToRun", String(spec.wake)) +
      element("ExecutionTimeLimit", "PT5M") +
      element("Enabled", "true") +
      `</Settings>`,
    `  <Actions Context="Author"><Exec>` +
      element("Command", spec.exe) +
      (line === "" ? "" : element("Arguments", line)) +
      `</Exec></Actions>`,
    `</Task>`,
  ].join("\n");
}

function triggerXml(time: string): string {
  // startBoundary throws on a malformed time, so whatever is not daily below is known to be a
  // single date and time.
  const start = element("StartBoundary", startBoundary(time)) + element("Enabled", "true");
  if (!DAILY.test(time)) return `<TimeTrigger>${start}</TimeTrigger>`;
  const daily = `<ScheduleByDay>${element("DaysInterval", "1")}</ScheduleByDay>`;
  return `<CalendarTrigger>${start}${daily}</CalendarTrigger>`;
}

/** Without an offset, the scheduler reads it as the machine's local time. */
function startBoundary(time: string): string {
  // "07:30" becomes "2026-01-01T07:30:00"; a single date just gains its seconds.
  if (DAILY.test(time)) return `${DAILY_START_DATE}T${time}:00`;
  if (ONCE.test(time)) return `${time}:00`;
  throw new Error("invalid_task_time");
}

function quoteArg(arg: string): string {
  // Quotes are refused because the quoting below does not escape them: one inside an argument
  // would end it early.
  if (arg.includes('"')) throw new Error("invalid_task_arg");
  // An empty argument needs its quotes, or it would vanish from the joined line.
  return arg === "" || /\s/.test(arg) ? `"${arg}"` : arg;
}

/**
 * The ampersand must stay first. Were "<" escaped before it, the result "&lt;" would turn into
 * "&amp;lt;".
 */
const ESCAPES = [
  ["&", "&amp;"],
  ["<", "&lt;"],
  [">", "&gt;"],
  ['"', "&quot;"],
  ["'", "&apos;"],
] as const;

const xmlEscape = (text: string): string =>
  ESCAPES.reduce((escaped, [sign, entity]) => escaped.replaceAll(sign, entity), text);

/** The ampersand comes last, so that an escaped entity is not read twice. */
const xmlUnescape = (text: string): string =>
  ESCAPES.reduceRight((plain, [sign, entity]) => plain.replaceAll(entity, sign), text);

/**
 * Only the text is escaped; the name goes in as it is and must be a valid element name.
 */
const element = (name: string, text: string): string => `<${name}>${xmlEscape(text)}</${name}>`;

/** What the scheduler tells of a task; it leaves out settings at their default. */
export function parseTaskXml(xml: string): ScheduledTaskInfo {
  const text = (name: string): string | null => {
    // Takes the first element of that name, and only one written without attributes.
    const found = new RegExp(`<${name}>([^<]*)</${name}>`).exec(xml)?.[1];
    return found === undefined ? null : xmlUnescape(found);
  };
  const start = text("StartBoundary");
  // The kind of trigger decides the form of the time: "2026-03-05T06:45:00" is cut to its first 16
  // characters for a single run, while a daily one keeps only "06:45".
  const once = xml.includes("<TimeTrigger>");
  return {
    time: once
      ? (start?.slice(0, 16) ?? null)
      : (/T(\d{2}:\d{2}):\d{2}/.exec(start ?? "")?.[1] ?? null),
    exe: text("Command"),
    args: text("Arguments"),
    wakeToRun: text("WakeToRun") === "true",
    startWhenAvailable: text("StartWhenAvailable") === "true",
  };
}
