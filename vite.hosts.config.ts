import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import studio from './vite.config.ts'

const page = (path: string) => fileURLToPath(new URL(`./studio/${path}`, import.meta.url))

/** Small pages and scripts, which would load much of the editor if they were built with it. */
export default defineConfig({
  ...studio,
  build: {
    ...studio.build,
    emptyOutDir: false,
    rolldownOptions: {
      input: {
        host: page('local-ai/voice-clone/host.html'),
        'tokenizer-sandbox': page('local-ai/voice-clone/tokenizer-sandbox.html'),
        'desktop-bridge': page('../desktop/window/bridge-client.ts'),
      },
      output: {
        // The desktop host names its script.
        entryFileNames: ({ name }) => (name === 'desktop-bridge' ? '[name].js' : 'assets/[name]-[hash].js'),
      },
    },
  },
})
