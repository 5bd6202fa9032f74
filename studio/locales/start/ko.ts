/*
 * Merges the Korean partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/ko/start/*.ts', { eager: true }))
