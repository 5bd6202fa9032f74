import { relative } from 'node:path'
import type { Plugin, Rollup } from 'vite'

const FORBIDDEN = [
  { name: 'React', pattern: /\/node_modules\/(react|react-dom|scheduler)\// },
  { name: 'a store', pattern: /\/studio\/base\/store\.ts$/ },
]
const READER_WORKER = '/studio/base/reader-worker.ts'

/**
 * Ends the build when the bundle of a worker holds a store or React: a worker has its own copy of each, which
 * nobody fills. Also when it decodes films and could not read transparent ones.
 */
export function pureWorkers(): Plugin {
  return {
    name: 'pure-workers',
    apply: 'build',
    generateBundle(_options, bundle) {
      const chunks = Object.values(bundle).filter((part) => part.type === 'chunk')
      const readsFilms = chunks.some(({ code }) => code.includes('color-alpha-merger'))
      if (readsFilms && !chunks.some(({ moduleIds }) => moduleIds.some((id) => id.endsWith(READER_WORKER)))) {
        this.error(`A worker decodes films without ${READER_WORKER}.`)
      }
      for (const chunk of chunks) {
        for (const [id, { renderedLength }] of Object.entries(chunk.modules)) {
          const found = renderedLength > 0 && FORBIDDEN.find(({ pattern }) => pattern.test(id))
          if (found) this.error(`A worker holds ${found.name}:\n${importChain(this, id).join('\n  by ')}`)
        }
      }
    },
  }
}

/** From the module to the worker's own file. */
function importChain(context: Rollup.PluginContext, id: string): string[] {
  const chains = [[id]]
  const seen = new Set([id])
  for (const chain of chains) {
    const info = context.getModuleInfo(chain.at(-1)!)
    const importers = [...(info?.importers ?? []), ...(info?.dynamicImporters ?? [])]
    if (importers.length === 0) return chain.map((file) => relative(process.cwd(), file))
    for (const importer of importers) {
      if (seen.has(importer)) continue
      seen.add(importer)
      chains.push([...chain, importer])
    }
  }
  return [id]
}
