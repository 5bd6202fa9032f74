import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    [
      '../ko.json',
      '../partials/ko/{account,agent-chooser,background-tasks,changelog,composer,creation,failures,launch,onboarding,project-bundles,project-copies,projects,remaining-ui,workspaces}.ts',
    ],
    { eager: true },
  ),
)
