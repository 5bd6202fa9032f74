import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./zh.json', './partials/zh/*.ts'], { eager: true }))
