import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./fr.json', './partials/fr/*.ts'], { eager: true }))
