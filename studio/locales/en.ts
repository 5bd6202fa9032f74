import { mergeModules } from './text-tree'

/** All but what only pages beyond home say. */
export default mergeModules(
  import.meta.glob(['./en.json', './partials/en/*.ts', '!./partials/en/{agent-panel,series}.ts'], {
    eager: true,
  }),
)
