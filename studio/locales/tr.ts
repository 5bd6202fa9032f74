/*
 * Merges tr.json and the Turkish partials beside it into one tree.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./tr.json', './partials/tr/*.ts'], { eager: true }))
