// @ts-check
import { relative } from 'node:path'
import { ROOT } from './setup.mjs'

const FORBIDDEN = [
  { name: 'React', pattern: /\/node_modules\/(react|react-dom|scheduler)\// },
  { name: 'a store', pattern: /\/studio\/base\/store\.ts$/ },
]

/**
 * Ends the build when the bundle of a worker holds a store or React: a worker has its own copy of each, which
 * nobody fills.
 * @returns {import('vite').Plugin}
 */
export function pureWorkers() {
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

/**
 * From the module to the worker's own file.
 * @param {import('vite').Rollup.PluginContext} context
 * @param {string} id
 */
function importChain(context, id) {
  const chains = [[id]]
  const seen = new Set([id])
  for (const chain of chains) {
    const last = /** @type {string} */ (chain.at(-1))
    const info = context.getModuleInfo(last)
    const importers = [...(info?.importers ?? []), ...(info?.dynamicImporters ?? [])]
    if (importers.length === 0) return chain.map((file) => relative(ROOT, file))
    for (const importer of importers) {
      if (seen.has(importer)) continue
      seen.add(importer)
      chains.push([...chain, importer])
    }
  }
  return [relative(ROOT, id)]
}
