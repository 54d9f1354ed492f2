/*
 * Checks the choice of a port by system name and the naming of approval pipes. The system is
 * passed as an argument, so the cases for all three run on any machine.
 */
import { expect, test } from "vitest";
import { approvalPipePath, pipeAddress } from "./pipes.ts";
import { createPlatform } from "./platform.ts";

const brand = { appId: "bench", productName: "Bench" };

test.each(["win32", "darwin", "linux"] as const)(
  "%s: a brand without a folder name is refused",
  (system) => {
    for (const broken of [{ productName: "Bàn"[1]! }, { appId: "../x" }, { appId: " " }])
      expect(() => createPlatform({ brand: { ...brand, ...broken } }, system)).toThrow(
        "invalid_brand",
      );
  },
);

test("macOS has a place in the port, and fails when it is used", () => {
  const mac = createPlatform({ brand, env: { PATH: "/no/such/folder:relative" } }, "darwin");
  expect(mac.pythonCandidates()).toEqual([]);
  expect(() => mac.paths.appDataDir()).toThrow("not_implemented");
  expect(() => mac.resolveCli("git")).toThrow("not_implemented");
});

test("a pipe's name becomes a socket path that every system accepts", () => {
  const name = `\\\\.\\pipe\\${"x".repeat(200)}`;
  expect(pipeAddress(name, "win32")).toBe(name);
  expect(pipeAddress(name, "linux", "/run/tmp")).toMatch(/^\/run\/tmp\/pipe-[0-9a-f]{32}$/);
  // 61 characters but 121 bytes: with the 38 of "/pipe-" and the hash that makes 159 bytes, above
  // the limit of 103, although a count of characters, 99, would pass.
  expect(pipeAddress(name, "linux", `/${"đ".repeat(60)}`)).toMatch(/^\/tmp\/pipe-/);
});

// One digit too few, one too many, and a fitting length that ends in a letter outside hexadecimal.
test.each(["0".repeat(15), "0".repeat(129), `${"0".repeat(20)}g`])(
  "the token %s is refused",
  (token) => {
    expect(() => approvalPipePath("bench", token)).toThrow("bad_token");
  },
);
