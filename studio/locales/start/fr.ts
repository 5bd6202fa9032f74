import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    [
      '../fr.json',
      '../partials/fr/{account,agent-chooser,background-tasks,changelog,composer,creation,editor,errors,failures,hotkeys,launch,media,onboarding,project-bundles,project-copies,projects,workspaces}.ts',
    ],
    { eager: true },
  ),
)
