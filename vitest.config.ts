/*
 * Splits the tests into three projects: plain Node tests, page tests that run inside Chromium, and
 * end-to-end tests. Each extends the root config, so the alias and the loop plugin reach them all,
 * and the page project adds two plugins of its own to these. Chrome is looked up before the config
 * is exported, since the page project needs its path and environment for launching.
 */
import { defineConfig } from 'vitest/config'
import { assembledLoops } from './scripts/assembled-loops.ts'
import { codeLayerPage } from './scripts/code-layer-page.ts'
import { keptModules } from './scripts/kept-modules.ts'
import { severalBrowsers } from './scripts/several-browsers.ts'
import { findChrome } from './studio/headless/lib/chrome-binary.ts'
import { chromeLaunchArgs } from './studio/headless/lib/chrome-flags.ts'
import { resolve } from './vite.config.ts'

/**
 * This await stands at the top level, so it holds up the loading of the whole config. A run that
 * asks for the Node tests alone also stops here with exit code 1 if the lookup fails.
 */
const chrome = await findChrome().catch((error: Error) => {
  console.error(error.message)
  // The exit never returns, which leaves the type of chrome without undefined: its path and env
  // can be used below unchecked.
  process.exit(1)
})

/** With more of them the processor, which draws too, keeps them all waiting. */
const PAGES = 5
/** How many browsers share the pages. */
const PAGE_BROWSERS = 3
/** Browsers that all draw on the processor can starve one another. The report names what needed a second run. */
const BROWSER_RETRIES = 1

/** Bundled before the first test: finding one on the way reloads the page in the middle of a run. */
const PAGE_LIBRARIES = [
  '@huggingface/transformers',
  '@lottiefiles/dotlottie-web',
  'onnxruntime-web/webgpu',
  'react',
  'react-dom/client',
  'react/jsx-dev-runtime',
  'radix-ui/alert-dialog',
  'radix-ui/checkbox',
  'radix-ui/dialog',
  'radix-ui/dropdown-menu',
  'radix-ui/popover',
  'radix-ui/progress',
  'radix-ui/radio-group',
  'radix-ui/select',
  'radix-ui/separator',
  'radix-ui/slider',
  'radix-ui/switch',
  'radix-ui/tooltip',
  'three/webgpu',
  'three/tsl',
  'three/addons/exporters/GLTFExporter.js',
  'three/addons/loaders/GLTFLoader.js',
  'three/addons/loaders/KTX2Loader.js',
  'three/addons/utils/SkeletonUtils.js',
  'three/addons/geometries/RoundedBoxGeometry.js',
  'three/addons/tsl/display/DepthOfFieldNode.js',
  'three/addons/libs/meshopt_decoder.module.js',
  'three/addons/libs/draco/gltf/draco_wasm_wrapper.js',
  'three/addons/libs/basis/basis_transcoder.js',
  'opentype.js',
  'clipper2-ts',
  'earcut',
  'sonner',
  '@tanstack/react-router',
  'lucide',
  'zod',
  'mediabunny',
  'hash-wasm',
  'acorn',
  'acorn-walk',
  'es-module-lexer',
  '@jitl/quickjs-wasmfile-release-sync/ffi',
  '@jitl/quickjs-wasmfile-release-sync/emscripten-module',
  'bidi-js',
  'fflate',
  'brotli/decompress',
  '@mediabunny/aac-encoder',
  '@mediabunny/mp3-encoder',
  '@mediabunny/ac3',
]

/**
 * The Node pattern also matches files ending in .page.test.ts, so its exclude list has to keep
 * them out; that list replaces Vitest's default, which is why node_modules is named again. Without
 * isolation, Node test files in one worker share loaded modules, so state that one file leaves in
 * a module can reach the next. In the page project up to 5 files run at once over 3 browsers, and
 * a failing test gets one more try, two runs at most. Chrome's own variables are spread last and
 * win over those of the process.
 */
export default defineConfig({
  resolve,
  plugins: [assembledLoops()],
  test: {
    // Of a test that passes, nobody reads the log.
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{packages,studio,agent-host,desktop,cli}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts', '**/node_modules/**'],
          testTimeout: 15_000,
          isolate: false,
          setupFiles: ['scripts/node-setup.ts', 'studio/locales/speak-english.ts'],
          benchmark: { include: ['bench/**/*.bench.ts'] },
        },
      },
      {
        extends: true,
        plugins: [codeLayerPage(), keptModules()],
        optimizeDeps: { include: PAGE_LIBRARIES },
        test: {
          name: 'page',
          maxWorkers: PAGES,
          include: ['{packages,studio,desktop}/**/*.page.test.{ts,tsx}'],
          testTimeout: 30_000,
          retry: BROWSER_RETRIES,
          expect: { poll: { timeout: 10_000 } },
          setupFiles: ['scripts/page-setup.ts', 'studio/locales/speak-english.ts'],
          benchmark: { include: ['bench/**/*.page-bench.ts'] },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            instances: [{ browser: 'chromium' }],
            provider: severalBrowsers(PAGE_BROWSERS, {
              launchOptions: {
                executablePath: chrome.path,
                env: { ...(process.env as Record<string, string>), ...chrome.env },
                args: chromeLaunchArgs({ softwareGpu: true }),
              },
            }),
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 60_000,
          retry: BROWSER_RETRIES,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
          // Each file has a browser of its own, which draws on the processor.
          maxWorkers: 3,
          benchmark: { include: [] },
        },
      },
    ],
  },
})
