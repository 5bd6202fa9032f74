/*
 * Merges the Japanese partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/ja/start/*.ts', { eager: true }))
