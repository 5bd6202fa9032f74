/*
 * Merges the French partials, at whatever folder depth, into one text tree.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob('./partials/fr/**/*.ts', { eager: true }))
