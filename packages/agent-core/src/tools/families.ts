import type { ToolRecord } from '../records'
import { familyOf, type ToolFamily, type ToolName, toolIn } from './names'

/** Building the schemas of every tool takes longer than most commands: a command line loads those that it needs. */
const LOADERS: Readonly<Record<ToolFamily, () => Promise<object>>> = {
  audio: () => import('./audio'),
  clips: () => import('./clips'),
  conversation: () => import('./conversation'),
  delivery: () => import('./delivery'),
  finishing: () => import('./finishing'),
  generation: () => import('./generation'),
  graphics: () => import('./graphics'),
  history: () => import('./history'),
  lists: () => import('./lists'),
  mattes: () => import('./mattes'),
  pictures: () => import('./pictures'),
  project: () => import('./project'),
  scripts: () => import('./scripts'),
  speech: () => import('./speech'),
  tracking: () => import('./tracking'),
}

export async function loadTool(name: ToolName): Promise<ToolRecord> {
  return toolIn(await LOADERS[familyOf(name)](), name)
}
