import { defineConfig, type EnvironmentOptions, type Plugin } from "vite";

const common = {
  emptyOutDir: true,
  sourcemap: true,
  chunkSizeWarningLimit: 2_000, // in kB: everything comes from the disk, nothing from a network
};

/** The development server hands out styles as elements, which the pages' policy refuses. */
const developmentStyles: Plugin = {
  name: "development-styles",
  apply: "serve",
  transformIndexHtml: (html) =>
    html.replace("style-src 'self'", "style-src 'self' 'unsafe-inline'"),
};

/** A plain browser has no main process; an invented one is there before the page's first script. */
const developmentBridge: Plugin = {
  name: "development-bridge",
  apply: "serve",
  transformIndexHtml: (_html, { path }) =>
    path === "/index.html"
      ? [{ tag: "script", attrs: { type: "module", src: "/dev-bridge/open.ts" } }]
      : [],
};

/** A bridge script runs before a page: one file that needs no other. */
const bridge = (name: string): EnvironmentOptions => ({
  consumer: "client",
  optimizeDeps: { noDiscovery: true }, // it is only ever built, never served
  build: {
    ...common,
    emptyOutDir: false, // the other bridge lies there too
    outDir: "../dist/bridge",
    target: "chrome120",
    copyPublicDir: false,
    rolldownOptions: {
      input: { [name]: `src/bridge/${name}.ts` },
      output: { format: "iife", entryFileNames: "[name].js" },
    },
  },
});

export default defineConfig({
  plugins: [developmentStyles, developmentBridge],
  root: "renderer",
  base: "./", // the window serves the pages from a folder
  cacheDir: "../node_modules/.vite",
  optimizeDeps: { entries: ["**/*.html"] },
  environments: {
    client: {
      build: {
        ...common,
        outDir: "../dist/renderer",
        target: "chrome120",
        assetsInlineLimit: 0, // the pages' policy allows no data: addresses
        modulePreload: { polyfill: false },
        rolldownOptions: {
          // Beside the page's own code: the browser reads two files at the same time.
          output: {
            codeSplitting: { groups: [{ name: "react", test: /node_modules.(react|@base-ui)/ }] },
          },
          // Libraries mark their modules for servers that draw pages; here every module runs in the page.
          onLog(level, log, report) {
            if (log.code !== "MODULE_LEVEL_DIRECTIVE") report(level, log);
          },
        },
      },
    },
    bridge: bridge("app"),
    fileBridge: bridge("file-view"),
    main: {
      consumer: "server",
      resolve: { noExternal: true, external: ["koffi"] }, // native code stays outside
      build: {
        ...common,
        outDir: "../dist/main",
        target: "node20",
        copyPublicDir: false,
        rolldownOptions: {
          input: { main: "src/main/main.ts" },
          output: { entryFileNames: "[name].js", chunkFileNames: "[name].js" },
        },
      },
    },
  },
  builder: {
    async buildApp(builder) {
      for (const name of ["client", "bridge", "fileBridge", "main"])
        await builder.build(builder.environments[name]!);
    },
  },
});
