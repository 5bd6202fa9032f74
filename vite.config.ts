import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { runInNewContext } from 'node:vm'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin, transformWithOxc } from 'vite'
import { inlineScriptHashes, policyOfPage } from './desktop/window/security-policy.ts'
import { assembledLoops } from './scripts/assembled-loops.ts'
import { codeLayerPage } from './scripts/code-layer-page.ts'
import { fetchedParts } from './scripts/fetched-parts.ts'
import { localSignIn } from './scripts/local-sign-in.ts'
import { offlineStudio } from './scripts/offline-studio.ts'
import { pureWorkers } from './scripts/pure-workers.ts'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export const resolve = { alias: { '@': folder('./studio') } }

/** Shared memory needs an isolated page; pictures from elsewhere come without credentials. */
const ISOLATION_HEADERS = {
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'credentialless',
}

function studioPage(): Plugin {
  return {
    name: 'studio-page',
    async transformIndexHtml(page) {
      const file = folder('./studio/ui/shell/start/theme.ts')
      const { code } = await transformWithOxc(await readFile(file, 'utf8'), file, { sourcemap: false })
      const script = `${code.replace('export function', 'function').trim()}\napplyStoredTheme()`
      return page.replace('/* theme */', () => script)
    },
    async configurePreviewServer(server) {
      const hashes = await inlineScriptHashes(folder('./studio/dist'))
      server.middlewares.use((request, response, next) => {
        const origin = `http://${request.headers.host}`
        response.setHeader('Content-Security-Policy', policyOfPage(request.url ?? '/', hashes, origin))
        // The service worker keeps only what says that it may be kept. The names of the parts change with what they hold.
        const age = request.url?.startsWith('/assets/')
          ? 'max-age=31536000, immutable'
          : 'max-age=0, must-revalidate'
        response.setHeader('Cache-Control', `public, ${age}`)
        next()
      })
    },
  }
}

/** The sound encoders carry their worker as text. The pages' policy wants it in a file of its own. */
function encoderWorkerFiles(): Plugin {
  const inlineWorker = /return inlineWorker\((([`'"])(?:\\.|(?!\2)[^\\])*\2)\)/s
  return {
    name: 'encoder-worker-files',
    apply: 'build',
    transform(code, id) {
      const [call, text] = (id.includes('/@mediabunny/') && inlineWorker.exec(code)) || []
      if (!call || !text) return null
      const source = runInNewContext(text) as string
      const file = this.emitFile({ type: 'asset', name: 'encoder-worker.js', source })
      return code.replace(call, () => `return new Worker(import.meta.ROLLUP_FILE_URL_${file})`)
    },
  }
}

/** One file instead of seventy. The entry gives it the name by which a page finds out about a newer build. */
export const wholeStart = {
  name: 'start',
  tags: ['$initial' as const],
  test: (id: string) => !id.endsWith('/main.tsx'),
}

/**
 * What opens with every project, in a few files instead of two hundred: each takes with it what it rests on. What the
 * parts of home need too comes first, so that none of them fetches the editor.
 */
const wholeEditor = [
  {
    name: 'kit',
    test: /\/lucide\/|\/studio\/(base|ui\/kit)\/|\/(desktop-updates|file-picker|pending-request)\.ts$/,
  },
  { name: 'edits', test: /\/studio\/(wire-edits|document\/load\/(read-project|migrations))\.ts$/ },
  { name: 'editing-core', test: /\/studio\/wire\.ts$/ },
  { name: 'editor', test: /\/(editor-page|timeline-panel|media-library-panel)\.tsx$/ },
]

export default defineConfig({
  root: 'studio',
  resolve,
  plugins: [
    ...[react(), studioPage(), codeLayerPage(), assembledLoops()],
    ...[encoderWorkerFiles(), fetchedParts(), offlineStudio(), localSignIn()],
  ],
  server: { headers: ISOLATION_HEADERS },
  preview: {
    headers: ISOLATION_HEADERS,
    host: 'localhost',
    port: Number(process.env.PORT) || 4280,
    strictPort: true,
  },
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    target: 'es2023',
    rolldownOptions: {
      input: [folder('./studio/index.html')],
      output: { codeSplitting: { groups: [wholeStart, ...wholeEditor] } },
    },
  },
  worker: { format: 'es', plugins: () => [encoderWorkerFiles(), assembledLoops(), pureWorkers()] },
})
