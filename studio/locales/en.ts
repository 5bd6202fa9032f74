import { mergeModules } from './text-tree'

/** All but what only the editor and the pages beyond home say. */
export default mergeModules(
  import.meta.glob(
    [
      './en.json',
      './partials/en/*.ts',
      '!./partials/en/{agent-panel,create-tools,export,history,hotkeys,local-speech,planner,recording,scene3d-p5,scene3d-p6,series,shader-editor,tracking,voice-clone}.ts',
    ],
    { eager: true },
  ),
)
