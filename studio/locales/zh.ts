/*
 * Merges every Chinese partial, at any depth, joining branches split over several files.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob('./partials/zh/**/*.ts', { eager: true }))
