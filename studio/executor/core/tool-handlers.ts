/*
 * Connects tool names with the functions that do their work, and gives callers one way to run
 * them. Each entry imports its module only when the tool is called, so building the table loads
 * none of that work. `toolHandler` looks a name up, falls back to a refusal, and passes the
 * arguments through `withWholeIds` before the handler sees them. The table is shared state:
 * `registerToolHandlers` writes into it, and lookups made afterwards find what it added.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { loadTool } from '@quobrix/agent-core/tools/families'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { withWholeIds } from './call-ids'
import { ToolCallError } from './errors'

/** Edit and service tools answer a plan, the others a result. The arguments are parsed already. */
type ToolHandler<Call = CapabilityCall> = (
  call: Call,
  context: HandlerContext,
) => Promise<ToolPlan | ToolResult>

/**
 * Every entry takes the call typed for its own tool. Names are optional, so the compiler does not
 * report a tool without an entry; it shows only as a refusal when the tool runs.
 */
export type ToolHandlers = { [Name in ToolName]?: ToolHandler<ToolCall<Name>> }

/**
 * These loaders serve modules that several entries use. Calling one again is cheap, because a
 * dynamic import of a module that is already loaded gives the same module.
 */
const frameTools = () => import('../perception/frame-tools')
const timelineLists = () => import('../perception/timeline-lists')
const projectReads = () => import('./project-reads')
const navigationTools = () => import('./navigation-tools')
const subjectMattes = () => import('../edits/mattes/subject-mattes')
const occlusions = () => import('../edits/mattes/occlude-layers')
const matteReads = () => import('../edits/mattes/read-mattes')
const observationTools = () => import('../perception/observation-tools')
const landmarks = () => import('../perception/landmarks')
const exportFiles = () => import('../media/export-files')
const exportJobs = () => import('../media/export-jobs')

/** Every page of the studio has the table; the work behind a tool comes when it is called. */
const handlers: ToolHandlers = {
  // Entries with `(call)` hand over the call alone, those with `(...call)` the context as well.
  // When a function starts to need the context, its entry has to change to the second form.
  request_agent_access: async (call) => (await import('./agent-access')).reviewAgentAccess(call),
  read_project: async (...call) => (await projectReads()).readProject(...call),
  read_project_snapshot: async (...call) => (await projectReads()).readProjectSnapshot(...call),
  select_clips: async (call) => (await navigationTools()).selectClips(call),
  seek_to: async (call) => (await navigationTools()).seekTo(call),
  // Answers a result, not a plan: `saveProject` itself waits for the approval in the context
  // before it writes.
  save_project: async (...call) => (await import('./save-project')).saveProject(...call),
  export_project_bundle: async (...call) =>
    (await import('../media/project-bundle')).exportProjectBundle(...call),
  export_subtitles: async (...call) => (await exportFiles()).exportSubtitles(...call),
  export_lut: async (...call) => (await exportFiles()).exportLut(...call),
  // Nothing of the call is handed over, so no argument can influence this answer.
  inspect_export: async () => (await import('../media/export-readiness')).exportReadiness(),
  export_project: async (...call) => (await exportJobs()).exportProject(...call),
  preview_timeline: async (...call) => (await exportJobs()).previewTimeline(...call),
  // `timeline-free-tools` counts this among the library reads, so its answer must not come to
  // depend on the open timeline.
  get_export_job: async (...call) => (await exportJobs()).getExportJob(...call),
  cancel_export: async (...call) => (await exportJobs()).cancelExport(...call),
  // Runs the `editTimeline` of the edits folder. The module `timeline-edits` next to this one
  // exports a function of the same name, so check which of them you are changing.
  edit_timeline: async (...call) => (await import('../edits/edit-timeline')).editTimeline(...call),
  edit_tracks: async (call) => (await import('../edits/edit-tracks')).editTracks(call),
  edit_markers: async (...call) => (await import('../edits/edit-markers')).editMarkers(...call),
  edit_properties: async (call) => (await import('../edits/properties')).editProperties(call),
  // Listed as clip work in `timeline-free-tools`, which makes `runsBeside` true: other calls may
  // change the timeline while this one is still working.
  normalize_audio: async (...call) => (await import('../edits/normalize-audio')).normalizeAudio(...call),
  get_edit_history: async (...call) => (await import('../edits/history')).readEditHistory(...call),
  // Undo and redo share one function that receives only the call, so the call is all it has to
  // tell the two directions apart. Keep both entries passing it whole.
  undo_edit: async (call) => (await import('../edits/history')).planHistoryStep(call),
  redo_edit: async (call) => (await import('../edits/history')).planHistoryStep(call),
  organize_assets: async (...call) => (await import('../edits/organize-assets')).organizeAssets(...call),
  list_compositions: async (...call) =>
    (await import('../edits/list-compositions')).listCompositions(...call),
  import_assets: async (...call) => (await import('../edits/source/import-assets')).importAssets(...call),
  import_fonts: async (...call) => (await import('../edits/source/import-fonts')).importFonts(...call),
  import_folder: async (...call) => (await import('../edits/source/import-folder')).importFolder(...call),
  relink_asset: async (...call) => (await import('../edits/source/relink-asset')).relinkAsset(...call),
  insert_media: async (...call) => (await import('../edits/source/insert-media')).insertMedia(...call),
  assemble_ranges: async (...call) =>
    (await import('../edits/assembly/assemble-ranges')).assembleRanges(...call),
  // `takesAnyRevision` holds for this tool alone, so its plan has to rest on the timeline at the
  // time it runs, not on what was read earlier.
  place_audio: async (...call) => (await import('../edits/source/place-audio')).placeAudio(...call),
  make_music: async (...call) => (await import('../media/make-music')).makeMusic(...call),
  fit_music: async (...call) => (await import('../edits/source/fit-music')).fitMusic(...call),
  generate_sfx: async (...call) => (await import('../edits/source/generate-sfx')).generateSfx(...call),
  duplicate_clips: async (call) => (await import('../edits/structure/duplicate-clips')).duplicateClips(call),
  reorder_clips: async (call) => (await import('../edits/structure/reorder-clips')).reorderClips(call),
  join_clips: async (...call) => (await import('../edits/structure/join-clips')).joinClips(...call),
  link_clips: async (call) => (await import('../edits/structure/link-clips')).linkClips(call),
  unlink_clips: async (call) => (await import('../edits/structure/link-clips')).unlinkClips(call),
  // The three ripple tools import the same module inline. The first call loads it and the others
  // reuse it, just as with the shared loaders above.
  close_gap: async (call) => (await import('../edits/structure/ripple-clips')).closeGap(call),
  close_gaps: async (call) => (await import('../edits/structure/ripple-clips')).closeGaps(call),
  ripple_delete_clips: async (call) =>
    (await import('../edits/structure/ripple-clips')).rippleDeleteClips(call),
  reverse_clips: async (...call) => (await import('../edits/structure/reverse-clips')).reverseClips(...call),
  split_voiceover: async (...call) =>
    (await import('../edits/structure/split-voiceover')).splitVoiceover(...call),
  freeze_frame: async (...call) => (await import('../edits/structure/freeze-frame')).freezeFrame(...call),
  convert_to_shapes: async (...call) =>
    (await import('../edits/shapes/convert-to-shapes')).convertToShapes(...call),
  trace_into_layers: async (...call) =>
    (await import('../edits/shapes/trace-into-layers')).traceIntoLayers(...call),
  add_captions: async (...call) => (await import('../edits/speech/add-captions')).addCaptions(...call),
  transcribe_media: async (...call) =>
    (await import('../edits/speech/transcribe-media')).transcribeMedia(...call),
  read_transcript: async (...call) =>
    (await import('../edits/speech/read-transcript')).readTranscript(...call),
  remove_silence: async (...call) => (await import('../edits/speech/silence')).removeSilence(...call),
  find_retakes: async (...call) => (await import('../edits/speech/find-retakes')).findRetakes(...call),
  // Cutting by transcript and removing fillers live in one module, so a change to what they share
  // there touches both tools.
  cut_transcript: async (...call) => (await import('../edits/speech/cut-speech')).cutTranscript(...call),
  remove_fillers: async (...call) => (await import('../edits/speech/cut-speech')).removeFillers(...call),
  set_caption_look: async (...call) =>
    (await import('../edits/speech/set-caption-look')).setCaptionLook(...call),
  inspect_assets: async (...call) => (await import('../edits/speech/inspect-assets')).inspectAssets(...call),
  list_finishing_options: async (...call) =>
    (await import('../edits/finishing/list-finishing-options')).listFinishingOptions(...call),
  inspect_finishing: async (call) =>
    (await import('../edits/finishing/inspect-finishing')).inspectFinishing(call),
  finish_timeline: async (...call) =>
    (await import('../edits/finishing/finish-timeline')).finishTimeline(...call),
  apply_presets: async (...call) => (await import('../edits/finishing/apply-presets')).applyPresets(...call),
  edit_3d: async (...call) => (await import('../edits/scene/scene-3d-tool')).edit3D(...call),
  matte_person: async (call) => (await subjectMattes()).mattePerson(call),
  lift_subject: async (call) => (await subjectMattes()).liftSubject(call),
  matte_box: async (call) => (await subjectMattes()).matteBox(call),
  refine_matte: async (call) => (await subjectMattes()).refineMatte(call),
  remove_matte: async (call) => (await subjectMattes()).removeMatte(call),
  place_behind_subject: async (call) => (await occlusions()).placeBehindSubject(call),
  occlude_layers: async (call) => (await occlusions()).occludeLayers(call),
  // Counted as a library read in `timeline-free-tools`, unlike `read_matte_candidates` below,
  // which also receives the context.
  read_matte_status: async (call) => (await matteReads()).readMatteStatus(call),
  read_matte_candidates: async (...call) => (await matteReads()).readMatteCandidates(...call),
  edit_shader: async (...call) => (await import('../edits/shaders/edit-shader')).editShader(...call),
  analyze_media: async (...call) => (await import('../media/analyze-media')).analyzeMedia(...call),
  read_media_observations: async (...call) => (await observationTools()).readMediaObservations(...call),
  search_media_observations: async (...call) => (await observationTools()).searchMediaObservations(...call),
  measure_audio: async (...call) => (await import('../media/measure-audio')).measureAudio(...call),
  read_faces: async (...call) => (await landmarks()).readFaces(...call),
  read_pose: async (...call) => (await landmarks()).readPose(...call),
  understand_media: async (...call) => (await import('../media/understand-media')).understandMedia(...call),
  edit_motion_tracks: async (...call) =>
    (await import('../tracking/edit-motion-tracks')).editMotionTracks(...call),
  list_motion_tracks: async (...call) =>
    (await import('../tracking/list-motion-tracks')).listMotionTracks(...call),
  edit_stabilization: async (...call) =>
    (await import('../tracking/edit-stabilization')).editStabilization(...call),
  // The three footage readers share the module `read-footage`, while each of the matching edit
  // tools has a module of its own.
  read_stabilization: async (...call) =>
    (await import('../tracking/read-footage')).readStabilization(...call),
  edit_camera_track: async (...call) =>
    (await import('../tracking/edit-camera-track')).editCameraTrack(...call),
  read_camera_track: async (...call) => (await import('../tracking/read-footage')).readCameraTrack(...call),
  edit_footage: async (...call) => (await import('../tracking/edit-footage')).editFootage(...call),
  read_footage: async (...call) => (await import('../tracking/read-footage')).readFootage(...call),
  // The function behind this tool has another name, `followSpeaker`; search for that one to find
  // the work. Like the tracking edits above, it counts as clip work and may run beside other
  // calls.
  follow_captions: async (...call) => (await import('../tracking/follow-captions')).followSpeaker(...call),
  list_tracks: async (...call) => (await timelineLists()).listTracks(...call),
  list_markers: async (...call) => (await timelineLists()).listMarkers(...call),
  list_clips: async (...call) => (await timelineLists()).listClips(...call),
  // Comes from the timeline lists, not from the speech folder that holds `read_transcript`.
  search_transcript: async (...call) => (await timelineLists()).searchTranscript(...call),
  list_assets: async (call) => (await import('../perception/library-lists')).listAssets(call),
  // Like `list_caption_styles` below, it gets neither call nor context, so arguments added to the
  // tool would have no effect until this entry passes them on.
  read_asset_organization: async () => (await import('../perception/library-lists')).readAssetOrganization(),
  list_captions: async (...call) => (await import('../perception/caption-lists')).listCaptions(...call),
  list_caption_styles: async () => (await import('../perception/caption-lists')).listCaptionStyles(),
  inspect_clips: async (...call) => (await import('../perception/inspect-clips')).inspectClips(...call),
  describe_properties: async (call) =>
    (await import('../perception/describe-properties')).describeProperties(call),
  inspect_layout: async (...call) => (await import('../review/layout-inspection')).inspectLayout(...call),
  verify_video: async (...call) => (await import('../review/verify-open-video')).verifyOpenVideo(...call),
  measure_mix: async (...call) => (await import('../review/measure-mix')).measureMix(...call),
  read_scopes: async (...call) => (await import('../review/read-scopes')).readScopes(...call),
  compare_reference: async (...call) =>
    (await import('../review/reference/compare-reference')).compareReference(...call),
  read_timeline_frame: async (...call) => (await frameTools()).readTimelineFrame(...call),
  read_source_frame: async (...call) => (await frameTools()).readSourceFrame(...call),
  read_contact_sheet: async (...call) => (await frameTools()).readContactSheet(...call),
  read_filmstrip: async (...call) => (await frameTools()).readFilmstrip(...call),
  read_layer_render: async (...call) => (await frameTools()).readLayerRender(...call),
}

/** Runs one tool, without the admission and the receipt of a run. */
export function toolHandler(tool: ToolName): ToolHandler {
  // The lookup happens when the handler is asked for, not when it runs. A handler fetched before a
  // registration therefore keeps the old entry, or the refusal. The cast is needed because the
  // compiler cannot match an open name with the call type of its entry; it holds as long as
  // `call.tool` is the tool asked for here.
  const handler = (handlers[tool] ?? refuseMissingTool) as ToolHandler
  // Copies the call and replaces only `args`, so the caller's object keeps the arguments as they
  // came in. Handlers fetched straight from the table would skip this step, so run tools through
  // here.
  return (call, context) => handler({ ...call, args: withWholeIds(call.args) }, context)
}

/** Takes in the tools whose work lies in a later folder. */
export function registerToolHandlers(later: ToolHandlers): void {
  // Changes the table in place. A name that already has an entry gets the new one, and a name
  // given as undefined loses its handler and is refused from then on. Register before
  // `toolHandler` is asked for the tool, as handlers already handed out do not change.
  Object.assign(handlers, later)
}

/**
 * Stands in as a handler, so asking for a tool without an entry succeeds and only running it
 * fails. Being async, it fails as a rejected promise, the same way as the other handlers.
 */
async function refuseMissingTool({ tool }: CapabilityCall): Promise<never> {
  // The title is loaded just for the message. If loading fails, that error reaches the caller in
  // place of the `ToolCallError` below.
  const { title } = await loadTool(tool)
  throw new ToolCallError(
    'error',
    `"${title}" (${tool}) does not come with this version of Quobrix Studio. Nothing was changed. Do not repeat the call: use another tool, or tell the person what is missing.`,
  )
}
