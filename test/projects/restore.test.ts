/*
 * Runs the team handlers for listing and restoring save points against a real git repository in a
 * scratch folder. `shop` builds that repository and returns readers for its state, with a
 * `restore` that looks a save point up by its summary and then asks for it by id. The `work`
 * object is shared with the handlers, so a test can change whether work is going on after they are
 * built.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { checkResponse } from "@app/shared/ipc/channels";
import { createProjectRepo } from "@app/main/headless/git/project-repo";
import { createNodeFileStore } from "@app/main/headless/files/file-store";
import { createSavePointHandlers } from "@app/main/services/team/save-points";
import { brand, git, platform, put, scratchFolder, silentLog as log } from "./git-folder.ts";

const projectId = "shop";

/** A project with two save points, and with work that no save point holds yet. */
function shop() {
  const path = scratchFolder();
  git(path, "init", "-q");
  // The summary of each commit is the price it holds, so `restore("100")` has to bring `100` back
  // into the file.
  for (const price of ["100", "200"]) {
    put(path, { "price.txt": price });
    git(path, "add", "-A");
    git(path, "commit", "-qm", price);
  }
  put(path, { "price.txt": "300" });
  const work = { isGoingOn: false };
  let clock = Date.now();
  const handlers = createSavePointHandlers({
    platform,
    projects: { get: async (id) => (id === projectId ? ({ id, path } as never) : null) },
    repo: createProjectRepo({ platform, brand, files: createNodeFileStore(), log }),
    isWorking: () => work.isGoingOn,
    now: () => (clock += 1_000), // branches are named by the second
    log,
  });
  const points = async () => (await handlers["team.savePoints"]({ projectId })).points;
  return {
    path,
    work,
    points,
    price: () => readFileSync(join(path, "price.txt"), "utf8"),
    async restore(summary: string) {
      const savePointId = (await points()).find((point) => point.summary === summary)!.id;
      return handlers["team.restore"]({ projectId, savePointId, confirmed: true });
    },
  };
}

test("a project taken back keeps what it was, and can be taken forward again", async () => {
  const { points, price, restore } = shop();
  expect((await restore("100")).branch).toMatch(/^restore\/\d{8}-\d{6}$/);
  expect(price()).toBe("100");
  const kept = "sandrel: before restore";
  // The uncommitted 300 has become a save point of its own, on top because the newest comes first.
  // Restoring it below brings 300 back.
  expect((await points()).map(({ summary }) => summary)).toEqual([kept, "200", "100"]);
  await restore(kept);
  expect(price()).toBe("300");
});

test("a commit with an endless name keeps no other save point from the page", async () => {
  const { path, points } = shop();
  // Nine characters a thousand times over, so about 9,000 in one summary, and the channel's check
  // must still accept the list.
  git(path, "commit", "--allow-empty", "-qm", "Sửa giá. ".repeat(1_000));
  expect(checkResponse("team.savePoints", { points: await points(), repo: "own" }).ok).toBe(true);
});

test("no file is changed under the hands of an AI", async () => {
  const { price, restore, work } = shop();
  work.isGoingOn = true;
  await expect(restore("100")).rejects.toMatchObject({ key: "ui.savePoints.busy" });
  // The refusal comes before the folder is touched: the uncommitted 300 is still there.
  expect(price()).toBe("300");
});
