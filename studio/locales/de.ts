import { mergeModules } from './text-tree'

export default mergeModules(import.meta.glob(['./de.json', './partials/de/*.ts'], { eager: true }))
