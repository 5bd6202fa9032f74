import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import studio from './vite.config.ts'

const page = (path: string) => fileURLToPath(new URL(`./studio/${path}`, import.meta.url))

/** Every command of the engine loads its page anew: built with the editor it would be cut into four times the files. */
export default defineConfig({
  ...studio,
  build: {
    ...studio.build,
    emptyOutDir: false,
    rolldownOptions: {
      input: [
        page('headless.html'),
        page('local-ai/voice-clone/host.html'),
        page('local-ai/voice-clone/tokenizer-sandbox.html'),
      ],
    },
  },
})
