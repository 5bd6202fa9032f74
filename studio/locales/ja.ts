/*
 * Merges ja.json with the Japanese partials that lie directly in their folder.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./ja.json', './partials/ja/*.ts'], { eager: true }))
