// test/window/tiny-app.ts
import { build } from "esbuild";
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { chromium } from "playwright";
/**
 * Two folders up from this file; both builds and the link to `node_modules` start from it.
 */
var root = new URL("../..", import.meta.url).pathname;
var define = { KEST_VERSION: '"0.0.0"', KEST_BUILD: '"test"' };
/**
 * One main process with a folder of its own. `start` builds and calls `launch`, which spawns and
 * attaches; only then are `browser` and `page` set.
 */
var TinyApp = class _TinyApp {
  process;
  folder;
  ended;
  browser;
  page;
  constructor(folder, process2) {
    this.folder = folder;
    this.process = process2;
    // Registered at once, so that an exit before `stop` is not missed.
    this.ended = new Promise((resolve) => process2.once("exit", resolve));
  }
  static async start(pages, env = {}) {
    const folder = mkdtempSync("/tmp/kest-");
    const dist = join(folder, "dist");
    const common = { bundle: true, absWorkingDir: root, define, logLevel: "error" };
    await build({
      ...common,
      entryPoints: ["src/main/main.ts"],
      outfile: join(dist, "main.cjs"),
      platform: "node",
      format: "cjs",
      packages: "external"
    });
    // The main bundle leaves packages out and needs this link to find them when it runs.
    symlinkSync(join(root, "node_modules"), join(folder, "node_modules"));
    await build({ ...common, entryPoints: ["src/bridge/bridge.ts"], outfile: join(dist, "bridge.js") });
    for (const [path, content] of Object.entries(pages)) {
      mkdirSync(join(dist, path, ".."), { recursive: true });
      writeFileSync(join(dist, path), content);
    }
    return _TinyApp.launch(folder, { KEST_ENGINE_BIN: "false", ...env });
  }
  /** Starts what was built into the folder's `dist`. */
  static async launch(folder, env) {
    // Values given by the caller come last and replace those above them. Chromium picks its own
    // port because of the 0.
    const child = spawn(process.execPath, [join(folder, "dist", "main.cjs")], {
      env: {
        ...process.env,
        KEST_USER_DATA: folder,
        KEST_ENGINE_SOCKET: join(folder, "engine.sock"),
        KEST_CHROMIUM_FLAGS: "--headless=new --remote-debugging-port=0",
        KEST_NO_EXTERNAL_OPEN: "1",
        KEST_LANG: "pt-BR",
        ...env
      },
      stdio: ["ignore", "ignore", "inherit"]
    });
    const app = new _TinyApp(folder, child);
    await app.attach();
    return app;
  }
  /** Again after the browser was started anew. */
  async attach() {
    this.browser = await connect(join(this.folder, "browser", "DevToolsActivePort"));
    this.page = await appPage(this.browser);
    // An empty listener is enough: without one playwright closes dialogs by itself.
    this.page.on("dialog", () => {
    });
  }
  log() {
    return readFileSync(join(this.folder, "logs", "main.log"), "utf8");
  }
  async stop() {
    if (this.process.exitCode === null) this.process.kill();
    // Waits for the end of the process before its folder is removed; the removal itself is tried
    // again if files are still busy.
    await this.ended;
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
};
async function connect(portFile) {
  // Reads the port file anew each time, as it may appear late. Tries 0 to 100 are followed by a
  // pause of 50 ms, about five seconds in all besides the attempts themselves; the next failure is
  // thrown.
  for (let tries = 0; ; tries++) {
    try {
      const [port] = readFileSync(portFile, "utf8").split("\n");
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch (error) {
      if (tries > 100) throw error;
      await pause(50);
    }
  }
}
/**
 * Waits in the same steps for a page at the app's address, and returns it only after it has
 * loaded.
 */
async function appPage(browser) {
  for (let tries = 0; ; tries++) {
    const page = browser.contexts()[0]?.pages()[0];
    if (page?.url().startsWith("https://app.")) {
      await page.waitForLoadState();
      return page;
    }
    if (tries > 100) throw new Error("the app page did not open");
    await pause(50);
  }
}

// test/window/tmp-race.ts
var bad = 0;
var N = 25;
// A fresh app each round, one after another, because what is looked for depends on timing and may
// not show in a single start.
for (let i = 0; i < N; i++) {
  // The page's first script notes whether `kestNative` is there at that moment. `typeof` gives
  // `undefined` for a missing name instead of throwing, so the script always leaves an answer.
  const app = await TinyApp.start({ "renderer/index.html": '<!doctype html><script src="a.js"></script>', "renderer/a.js": "var had = typeof kestNative" });
  // A failed evaluation becomes its error text, which is not `object` either and so counts as bad.
  const had = await app.page.evaluate("had").catch(String);
  if (had !== "object") {
    bad++;
    // Prints the round, the answer, the address and the log without its lines about `motor`, to
    // tell what went differently.
    console.log(i, had, app.page.url(), app.log().split("\n").filter((l) => !l.includes("motor")).join("\n"));
  }
  await app.stop();
}
console.log("bad", bad, "of", N);
// Ends at once, even if a browser connection is still open; the count of bad rounds does not
// change the exit code.
process.exit();
