import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    [
      '../ko.json',
      '../partials/ko/{account,agent-chooser,background-tasks,changelog,composer,creation,errors,failures,launch,onboarding,project-bundles,project-copies,projects,workspaces}.ts',
    ],
    { eager: true },
  ),
)
