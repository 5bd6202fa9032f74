/*
 * Merges es.json with the listed Spanish partials into one tree. The names are a fixed list, so a
 * new partial joins only when it is added here.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    [
      '../es.json',
      '../partials/es/{account,agent-chooser,background-tasks,changelog,composer,creation,errors,failures,launch,onboarding,project-bundles,project-copies,projects,workspaces}.ts',
    ],
    { eager: true },
  ),
)
