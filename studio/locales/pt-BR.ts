import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./pt-BR.json', './partials/pt-BR/*.ts'], { eager: true }))
