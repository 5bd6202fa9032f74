import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./es.json', './partials/es/*.ts'], { eager: true }))
