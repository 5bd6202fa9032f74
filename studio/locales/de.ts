/*
 * Merges the German partials, at whatever folder depth, into one text tree.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob('./partials/de/**/*.ts', { eager: true }))
