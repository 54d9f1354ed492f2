const DEVICE = /^(?:con|prn|aux|nul|(?:com|lpt)[1-9])$/i;

/** On Windows these names reach a device, in every folder and whatever their extension. */
export function isDeviceName(name: string): boolean {
  return DEVICE.test(name.replace(/\..*$/s, "").trim());
}

/** Tools keep their own files there; the user browses past them. */
export function isHiddenSegment(segment: string): boolean {
  return segment.startsWith(".") || segment.toLowerCase() === "node_modules";
}

/** Whether a path's part could open something else than the visible file or folder that it names. */
export function isBadSegment(segment: string): boolean {
  return (
    segment === "" ||
    /[\\\0:]|~\d|[. ]$/.test(segment) ||
    isHiddenSegment(segment) ||
    isDeviceName(segment)
  );
}
