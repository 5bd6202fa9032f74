import { mergeModules } from './text-tree'

/** What home and its pages say. */
export default mergeModules(import.meta.glob('./partials/en/start/*.ts', { eager: true }))
