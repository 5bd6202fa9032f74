import type { CapabilityCall } from '@quobrix/agent-core/records'
import { loadTool } from '@quobrix/agent-core/tools/families'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { ToolCallError } from './errors'

/** Edit and service tools answer a plan, the others a result. The arguments are parsed already. */
export type ToolHandler = (call: CapabilityCall, context: HandlerContext) => Promise<ToolPlan | ToolResult>

const frameTools = () => import('../perception/frame-tools')
const projectReads = () => import('./project-reads')
const navigationTools = () => import('./navigation-tools')

/** Every page of the studio has the table; the work behind a tool comes when it is called. */
const handlers: Partial<Record<ToolName, ToolHandler>> = {
  request_agent_access: async (call) => (await import('./agent-access')).reviewAgentAccess(call),
  read_project: async (...call) => (await projectReads()).readProject(...call),
  read_project_snapshot: async (...call) => (await projectReads()).readProjectSnapshot(...call),
  select_clips: async (call) => (await navigationTools()).selectClips(call),
  seek_to: async (call) => (await navigationTools()).seekTo(call),
  save_project: async (...call) => (await import('./save-project')).saveProject(...call),
  edit_timeline: async (call) => (await import('./timeline-edits')).editTimeline(call),
  inspect_layout: async (...call) => (await import('../perception/layout-inspection')).inspectLayout(...call),
  read_timeline_frame: async (...call) => (await frameTools()).readTimelineFrame(...call),
  read_source_frame: async (...call) => (await frameTools()).readSourceFrame(...call),
  read_contact_sheet: async (...call) => (await frameTools()).readContactSheet(...call),
  read_filmstrip: async (...call) => (await frameTools()).readFilmstrip(...call),
  read_layer_render: async (...call) => (await frameTools()).readLayerRender(...call),
}

/** Runs one tool, without the admission and the receipt of a run. */
export function toolHandler(tool: ToolName): ToolHandler {
  return handlers[tool] ?? refuseMissingTool
}

/** Takes in the tools whose work lies in a later folder. */
export function registerToolHandlers(later: Partial<Record<ToolName, ToolHandler>>): void {
  Object.assign(handlers, later)
}

async function refuseMissingTool({ tool }: CapabilityCall): Promise<never> {
  const { title } = await loadTool(tool)
  throw new ToolCallError(
    'error',
    `"${title}" (${tool}) does not come with this version of Quobrix Studio. Nothing was changed. Do not repeat the call: use another tool, or tell the person what is missing.`,
  )
}
