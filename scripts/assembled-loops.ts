import type { Plugin } from 'vite'
import openAssembler from 'wabt'

/** Loops that work on many samples at once are written as the text of WebAssembly; whoever imports one gets its code. */
export function assembledLoops(): Plugin {
  return {
    name: 'assembled-loops',
    async transform(text, id) {
      if (!id.endsWith('.wat')) return null
      const { parseWat } = await openAssembler()
      const { buffer } = parseWat(id, text).toBinary({})
      return { code: `export default new Uint8Array([${buffer}])`, moduleType: 'js' }
    },
  }
}
