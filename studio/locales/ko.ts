/*
 * Merges ko.json with the Korean partials that lie directly in their folder.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./ko.json', './partials/ko/*.ts'], { eager: true }))
