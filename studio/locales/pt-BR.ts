/*
 * Merges every Portuguese partial, at any folder depth, into one tree.
 */
import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob('./partials/pt-BR/**/*.ts', { eager: true }))
