import { mergeModules } from './text-tree'

/** What home and its pages say. */
export default mergeModules(
  import.meta.glob(
    './partials/en/{account,agent-chooser,app,app-shell,auth,color-picker,common,composer,creation,errors,hotkeys,language,launch,media,onboarding,privacy,project,project-tabs,projects,quick-tools,run-mode,theme,workspaces}.ts',
    { eager: true },
  ),
)
