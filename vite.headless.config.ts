import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import studio from './vite.config.ts'

/** Every command of the engine loads its page anew: built with the editor it would be cut into four times the files. */
export default defineConfig({
  ...studio,
  build: {
    ...studio.build,
    emptyOutDir: false,
    rolldownOptions: { input: [fileURLToPath(new URL('./studio/headless.html', import.meta.url))] },
  },
})
