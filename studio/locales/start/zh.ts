/*
 * Merges zh.json with the listed files directly under partials/zh. Names are matched one by one,
 * so a new partial has to be added to the list.
 */
import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    [
      '../zh.json',
      '../partials/zh/{account,agent-chooser,background-tasks,changelog,composer,creation,editor,errors,failures,hotkeys,launch,media,onboarding,project-bundles,project-copies,projects,workspaces}.ts',
    ],
    { eager: true },
  ),
)
