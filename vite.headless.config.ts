import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import studio, { wholeStart } from './vite.config.ts'

const plugins = studio.plugins?.flat() as Plugin[]

/** Every command of the engine loads its page anew: it comes in few files, each of them fetched once. */
export default defineConfig({
  ...studio,
  plugins: plugins.filter(({ name }) => name !== 'fetched-parts'),
  build: {
    ...studio.build,
    emptyOutDir: false,
    rolldownOptions: {
      input: fileURLToPath(new URL('./studio/headless.html', import.meta.url)),
      output: { codeSplitting: { groups: [wholeStart] } },
    },
  },
})
