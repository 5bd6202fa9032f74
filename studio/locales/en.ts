import { mergeModules } from './text-tree'

/** What home and its pages say. */
export default mergeModules(
  import.meta.glob(
    [
      './en.json',
      './partials/en/{account,agent-chooser,background-tasks,changelog,composer,creation,editor,errors,failures,hotkeys,launch,media,onboarding,project-bundles,project-copies,projects,workspaces}.ts',
    ],
    { eager: true },
  ),
)
