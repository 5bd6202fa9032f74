import { relative } from 'node:path'
import type { Plugin, Rollup } from 'vite'

const FORBIDDEN = [
  { name: 'React', pattern: /\/node_modules\/(react|react-dom|scheduler)\// },
  { name: 'a store', pattern: /\/studio\/base\/store\.ts$/ },
]

/**
 * Ends the build when the bundle of a worker holds a store or React: a worker has its own copy of each, which
 * nobody fills.
 */
export function pureWorkers(): Plugin {
  return {
    name: 'pure-workers',
    apply: 'build',
    generateBundle(_options, bundle) {
      for (const chunk of Object.values(bundle)) {
        if (chunk.type !== 'chunk') continue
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
