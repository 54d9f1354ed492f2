/*
 * Runs an X server in memory and presses the close button of windows on it by sending the message
 * that a window manager would send. A Screen is given out only once the server has told its
 * number, because both the programs and closeWindow reach it by that name. Each press opens and
 * closes its own X connection, so calls share nothing but the server.
 */
import { spawn } from "node:child_process";
import koffi from "koffi";

export interface Screen {
  /** The value of DISPLAY for programs that shall open their windows here. */
  readonly name: string;
  /** Does what the user does with the close button; false when there is no such window. */
  closeWindow(title: string): boolean;
  end(): void;
}

/** A screen in memory, with real windows on it. */
export async function startScreen(size = "1440x900"): Promise<Screen> {
  // With -displayfd the server picks a free number itself and writes it to descriptor 3, the
  // fourth entry of stdio. Screens of parallel tests therefore don't collide.
  const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const number = await new Promise<string>((resolve, reject) => {
    server.on("error", reject);
    server.stdio[3]?.once("data", (data: Buffer) => resolve(data.toString().trim()));
  });
  const name = `:${number}`;
  return { name, closeWindow: (title) => closeWindow(name, title), end: () => void server.kill() };
}

function closeWindow(screen: string, title: string): boolean {
  const x11 = koffi.load("libX11.so.6");
  const display: unknown = x11.func("void *XOpenDisplay(const char *name)")(screen);
  const root: number = x11.func("unsigned long XDefaultRootWindow(void *display)")(display);
  const queryTree = x11.func(
    "int XQueryTree(void *display, unsigned long window, _Out_ unsigned long *root, _Out_ unsigned long *parent, _Out_ void **children, _Out_ uint32_t *count)",
  );
  const property = x11.func(
    "int XGetWindowProperty(void *display, unsigned long window, unsigned long name, long from, long length, int remove, unsigned long wanted, _Out_ unsigned long *type, _Out_ int *format, _Out_ unsigned long *count, _Out_ unsigned long *rest, _Out_ char **value)",
  );
  const atom = x11.func("unsigned long XInternAtom(void *display, const char *name, int exists)");
  const sendEvent = x11.func(
    "int XSendEvent(void *display, unsigned long window, int propagate, long mask, void *event)",
  );

  const [children, count] = [[null], [0]];
  queryTree(display, root, [0], [0], children, count);
  // No window manager runs here, so a program's windows are direct children of the root. With no
  // children there is no list to decode. The ids are eight bytes wide, hence BigInt.
  const windows = count[0]
    ? (koffi.decode(children[0], "unsigned long", count[0]) as BigUint64Array)
    : new BigUint64Array();
  const titleName: unknown = atom(display, "_NET_WM_NAME", 0);
  const wanted = windows.find((window) => {
    const found: (string | null)[] = [null];
    // A window without this property leaves null in found, which equals no title.
    property(display, window, titleName, 0, 999, 0, 0, [0], [0], [0], [0], found);
    return found[0] === title;
  });
  if (wanted !== undefined) {
    // The offsets follow Xlib's client message with eight-byte longs: the event type at 0, the
    // window at 32, the message type at 40, the format at 48 and the first datum at 56.
    const message = Buffer.alloc(192); // a client message, as the window manager sends it
    message.writeInt32LE(33, 0);
    message.writeBigUInt64LE(wanted, 32);
    message.writeBigUInt64LE(BigInt(atom(display, "WM_PROTOCOLS", 0) as number), 40);
    message.writeInt32LE(32, 48);
    message.writeBigUInt64LE(BigInt(atom(display, "WM_DELETE_WINDOW", 0) as number), 56);
    sendEvent(display, wanted, 0, 0, message);
  }
  // Closing the connection also flushes it, so the message is on its way before the function
  // returns.
  x11.func("int XCloseDisplay(void *display)")(display);
  return wanted !== undefined;
}
