/*
 * Merges the Portuguese partials in the start folder into one tree.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(import.meta.glob('../partials/pt-BR/start/*.ts', { eager: true }))
