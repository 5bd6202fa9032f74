/*
 * Adds to the build a service worker that knows its release and the files belonging to it. Once
 * the bundle is there, the plugin looks for the chunk of the studio's page, gathers the paths of
 * built assets and of chosen public files, and compiles the worker in a separate build that puts
 * both in as constants.
 */
import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { build, type Plugin, type Rollup } from 'vite'

const FILE_NAME = 'service-worker.js'
const ENTRY = fileURLToPath(new URL('../studio/ui/shell/start/offline/service-worker.ts', import.meta.url))

/** Runs models on the device, which are fetched from elsewhere at first use, and weighs as much as all the rest. */
const MODEL_RUNTIME = /\/ort-wasm-/

/**
 * Tested against paths relative to the public folder: `fonts/a/b.woff2` is listed,
 * `fonts/a/license.txt` is not.
 */
const PUBLIC_FILE = /^(quobrix-mark\.svg|fonts\/.+\.woff2?|shader-library\/.+)$/

/** The service worker, with the name of the release and its files written in. */
export function offlineStudio(): Plugin {
  let publicDir: string
  return {
    name: 'offline-studio',
    apply: 'build',
    configResolved(config) {
      publicDir = config.publicDir
    },
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const entry = Object.values(bundle).find(
          (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith('/studio/index.html'),
        )
        // A bundle without the studio's page gets no service worker.
        if (!entry) return
        const built = Object.keys(bundle).filter(
          (name) => name.startsWith('assets/') && !MODEL_RUNTIME.test(name),
        )
        // Public files are copied without passing through the bundle, so their names come from the
        // folder. Backslashes from Windows are turned first, as both the pattern and the URLs
        // expect slashes.
        const copied = readdirSync(publicDir, { recursive: true, encoding: 'utf8' })
          .map((name) => name.replaceAll('\\', '/'))
          .filter((name) => PUBLIC_FILE.test(name))
        // `define` inserts source text, hence the JSON. An entry `assets/index-Ab1.js` gives the
        // marker `assets-index-Ab1-js`.
        const source = await buildWorker({
          RELEASE_MARKER: JSON.stringify(entry.fileName.replaceAll(/[^\w-]/g, '-')),
          RELEASE_FILES: JSON.stringify([...built, ...copied].map((name) => `/${name}`)),
        })
        this.emitFile({ type: 'asset', fileName: FILE_NAME, source })
      },
    },
  }
}

async function buildWorker(define: Record<string, string>): Promise<string> {
  const built = (await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    define,
    build: {
      write: false,
      target: 'es2023',
      lib: { entry: ENTRY, formats: ['iife'], name: 'serviceWorker', fileName: 'service-worker' },
    },
  })) as Rollup.RollupOutput[]
  return built[0]!.output[0].code
}
