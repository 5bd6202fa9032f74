import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin, transformWithOxc } from 'vite'
import { inlineScriptHashes, studioContentSecurityPolicy } from './desktop/window/security-policy.ts'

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
      const policy = studioContentSecurityPolicy(null, await inlineScriptHashes(folder('./studio/dist')))
      server.middlewares.use((_request, response, next) => {
        response.setHeader('Content-Security-Policy', policy)
        next()
      })
    },
  }
}

export default defineConfig({
  root: 'studio',
  resolve,
  plugins: [react(), studioPage()],
  server: { headers: ISOLATION_HEADERS },
  preview: { headers: ISOLATION_HEADERS, host: 'localhost', port: Number(process.env.PORT) || 4280 },
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    target: 'es2023',
    rolldownOptions: { input: [folder('./studio/index.html'), folder('./studio/headless.html')] },
  },
  worker: { format: 'es' },
})
