/*
 * Merges the French partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/fr/start/*.ts', { eager: true }))
