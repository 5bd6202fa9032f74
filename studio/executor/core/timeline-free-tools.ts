import { effectOf, type ToolName } from '@quobrix/agent-core/tools/names'

/** Their answers hang neither on the open timeline nor on its revision. */
const LIBRARY_READS: ReadonlySet<ToolName> = new Set<ToolName>([
  'list_generation_models',
  'list_audio_options',
  'list_finishing_options',
  'list_caption_styles',
  'describe_properties',
  'list_assets',
  'inspect_assets',
  'read_media_observations',
  'search_media_observations',
  'read_matte_status',
  'get_export_job',
  'understand_media',
])

const FREE_ACTIONS: ReadonlySet<ToolName> = new Set<ToolName>([
  'ask_user',
  'request_agent_access',
  'generate_voiceover',
  'generate_media',
  'search_stock',
  'analyze_media',
  'cancel_export',
])

/** Their long work looks at the named clips alone. */
const CLIP_WORK: ReadonlySet<ToolName> = new Set<ToolName>([
  'edit_motion_tracks',
  'edit_stabilization',
  'edit_camera_track',
  'edit_footage',
  'follow_captions',
  'normalize_audio',
])

export function worksOnClipsAlone(tool: ToolName): boolean {
  return CLIP_WORK.has(tool)
}

/** It may take minutes, or wait for the person, while other calls go on. */
export function runsBeside(tool: ToolName): boolean {
  if (tool === 'ask_user' || tool === 'request_agent_access') return false
  return effectOf(tool) === 'service' || isTimelineFree(tool) || worksOnClipsAlone(tool)
}

/** It is planned on the timeline as it is when it runs, whatever the agent has read of it. */
export function takesAnyRevision(tool: ToolName): boolean {
  return tool === 'place_audio'
}

export function isLibraryRead(tool: ToolName): boolean {
  return LIBRARY_READS.has(tool)
}

/** No timeline is opened for it, and edits meanwhile do not matter to it. */
export function isTimelineFree(tool: ToolName): boolean {
  return effectOf(tool) === 'asset' || isLibraryRead(tool) || FREE_ACTIONS.has(tool)
}
