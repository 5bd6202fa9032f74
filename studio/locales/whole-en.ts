import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./en.json', './partials/en/*.ts'], { eager: true }))
