/*
 * Merges the German partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/de/start/*.ts', { eager: true }))
