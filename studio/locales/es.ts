/*
 * Merges the Spanish partials, at whatever folder depth, into one text tree.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob('./partials/es/**/*.ts', { eager: true }))
