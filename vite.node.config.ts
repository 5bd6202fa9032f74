import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { resolve } from './vite.config.ts'

const file = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The programs that run in Node, with all they use of the repository in them. */
export default defineConfig({
  resolve,
  publicDir: false,
  ssr: { noExternal: true, external: ['playwright-core', '@sparticuz/chromium'] },
  build: {
    ssr: true,
    outDir: 'dist',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: {
      input: {
        quobrix: file('./cli/main.ts'),
        engine: file('./studio/headless/program.ts'),
        'agent-host': file('./agent-host/main.ts'),
      },
      output: {
        entryFileNames: '[name].js',
        chunkFileNames: 'lib/[name]-[hash].js',
      },
    },
  },
})
