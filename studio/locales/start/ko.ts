import { mergeModules } from '../text-tree'

export default mergeModules(
  import.meta.glob(
    '../partials/ko/{account,agent-chooser,app,app-shell,auth,color-picker,common,composer,creation,errors,hotkeys,language,launch,media,onboarding,privacy,project,project-tabs,projects,quick-tools,run-mode,theme,workspaces}.ts',
    { eager: true },
  ),
)
