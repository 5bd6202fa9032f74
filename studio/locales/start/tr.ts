/*
 * Merges the Turkish partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/tr/start/*.ts', { eager: true }))
