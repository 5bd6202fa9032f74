import { z } from 'zod'
import { graphicBytesFingerprint } from '../graphics/stored-scenes'
import { type CapabilityManifest, EDITOR_API_VERSION, type ToolInfo, type ToolRecord } from '../records'
import * as audio from './audio'
import { CATALOG_VERSION } from './catalog-version'
import * as clips from './clips'
import * as conversation from './conversation'
import * as delivery from './delivery'
import * as finishing from './finishing'
import * as generation from './generation'
import * as graphics from './graphics'
import * as history from './history'
import * as lists from './lists'
import * as mattes from './mattes'
import { capabilityNames, type ToolName, type toolEffects } from './names'
import * as pictures from './pictures'
import * as project from './project'
import * as scripts from './scripts'
import * as speech from './speech'
import * as tracking from './tracking'

/** The types hold each record to the effect that `names.ts` gives its tool. */
const tools: { readonly [Name in ToolName]: ToolRecord & { effect: (typeof toolEffects)[Name] } } = {
  ask_user: conversation.askUser,
  request_agent_access: conversation.requestAgentAccess,
  import_graphic_resources: graphics.importGraphicResources,
  stage_graphic_source: graphics.stageGraphicSource,
  preview_graphic: graphics.previewGraphic,
  create_graphic: graphics.createGraphic,
  revise_graphic: graphics.reviseGraphic,
  read_graphic: graphics.readGraphic,
  set_graphic_inputs: graphics.setGraphicInputs,
  edit_graphic: graphics.editGraphic,
  generate_voiceover: generation.generateVoiceover,
  list_generation_models: generation.listGenerationModels,
  generate_media: generation.generateMedia,
  list_audio_options: audio.listAudioOptions,
  measure_audio: audio.measureAudio,
  analyze_audio: audio.analyzeAudio,
  read_waveform: audio.readWaveform,
  understand_media: project.understandMedia,
  search_stock: generation.searchStock,
  import_stock: generation.importStock,
  import_sfx: audio.importSfx,
  measure_mix: audio.measureMix,
  make_music: audio.makeMusic,
  generate_sfx: audio.generateSfx,
  fit_music: audio.fitMusic,
  finish_timeline: finishing.finishTimeline,
  edit_properties: finishing.editProperties,
  edit_3d: finishing.edit3D,
  edit_shader: finishing.editShader,
  apply_presets: finishing.applyPresets,
  run_script: scripts.runScript,
  regenerate_recipe: scripts.regenerateRecipe,
  list_finishing_options: finishing.listFinishingOptions,
  inspect_finishing: finishing.inspectFinishing,
  read_project: project.readProject,
  read_pointed_targets: project.readPointedTargets,
  read_asset_organization: project.readAssetOrganization,
  organize_assets: project.organizeAssets,
  import_assets: project.importAssets,
  import_fonts: project.importFonts,
  import_folder: project.importFolder,
  analyze_media: project.analyzeMedia,
  read_media_observations: project.readMediaObservations,
  search_media_observations: project.searchMediaObservations,
  relink_asset: project.relinkAsset,
  save_project: delivery.saveProject,
  export_project_bundle: delivery.exportProjectBundle,
  export_subtitles: delivery.exportSubtitles,
  export_lut: delivery.exportLut,
  export_project: delivery.exportProject,
  preview_timeline: delivery.previewTimeline,
  get_export_job: delivery.getExportJob,
  cancel_export: delivery.cancelExport,
  read_source_frame: pictures.readSourceFrame,
  read_timeline_frame: pictures.readTimelineFrame,
  read_contact_sheet: pictures.readContactSheet,
  inspect_layout: pictures.inspectLayout,
  verify_video: pictures.verifyVideo,
  read_scopes: pictures.readScopes,
  compare_reference: pictures.compareReference,
  read_filmstrip: pictures.readFilmstrip,
  read_layer_render: pictures.readLayerRender,
  list_tracks: lists.listTracks,
  list_markers: lists.listMarkers,
  duplicate_clips: clips.duplicateClips,
  reorder_clips: clips.reorderClips,
  link_clips: clips.linkClips,
  unlink_clips: clips.unlinkClips,
  reverse_clips: clips.reverseClips,
  freeze_frame: clips.freezeFrame,
  convert_to_shapes: clips.convertToShapes,
  trace_into_layers: clips.traceIntoLayers,
  join_clips: clips.joinClips,
  ripple_delete_clips: clips.rippleDeleteClips,
  close_gap: clips.closeGap,
  close_gaps: clips.closeGaps,
  edit_tracks: clips.editTracks,
  edit_markers: clips.editMarkers,
  edit_motion_tracks: tracking.editMotionTracks,
  list_motion_tracks: tracking.listMotionTracks,
  edit_stabilization: tracking.editStabilization,
  read_stabilization: tracking.readStabilization,
  edit_camera_track: tracking.editCameraTrack,
  read_camera_track: tracking.readCameraTrack,
  edit_footage: tracking.editFootage,
  read_footage: tracking.readFootage,
  get_edit_history: history.getEditHistory,
  undo_edit: history.undoEdit,
  redo_edit: history.redoEdit,
  inspect_export: history.inspectExport,
  inspect_clips: history.inspectClips,
  matte_person: mattes.mattePerson,
  lift_subject: mattes.liftSubject,
  remove_matte: mattes.removeMatte,
  place_behind_subject: mattes.placeBehindSubject,
  occlude_layers: mattes.occludeLayers,
  matte_box: mattes.matteBox,
  read_matte_candidates: mattes.readMatteCandidates,
  refine_matte: mattes.refineMatte,
  read_matte_status: mattes.readMatteStatus,
  read_faces: mattes.readFaces,
  read_pose: mattes.readPose,
  inspect_assets: lists.inspectAssets,
  insert_media: clips.insertMedia,
  place_audio: audio.placeAudio,
  assemble_ranges: clips.assembleRanges,
  find_retakes: speech.findRetakes,
  transcribe_media: speech.transcribeMedia,
  cut_transcript: speech.cutTranscript,
  remove_fillers: speech.removeFillers,
  read_transcript: speech.readTranscript,
  list_assets: lists.listAssets,
  list_caption_styles: speech.listCaptionStyles,
  list_compositions: lists.listCompositions,
  read_project_snapshot: lists.readProjectSnapshot,
  describe_properties: lists.describeProperties,
  list_captions: speech.listCaptions,
  normalize_audio: audio.normalizeAudio,
  split_voiceover: speech.splitVoiceover,
  remove_silence: speech.removeSilence,
  add_captions: speech.addCaptions,
  set_caption_look: speech.setCaptionLook,
  follow_captions: speech.followCaptions,
  list_clips: lists.listClips,
  search_transcript: speech.searchTranscript,
  select_clips: lists.selectClips,
  seek_to: lists.seekTo,
  edit_timeline: clips.editTimeline,
}

/** The arguments of every tool, in catalogue order. */
export const toolSchemas = byName(({ schema }) => schema)

const toolInfo = byName(({ title, effect, description }): ToolInfo => ({ title, effect, description }))

export function getCapabilityInfo(name: string): ToolInfo | undefined {
  return Object.hasOwn(toolInfo, name) ? toolInfo[name as ToolName] : undefined
}

/** A tool as an agent is offered it. */
export type CapabilityEntry = { name: ToolName } & ToolInfo & { inputSchema: z.core.JSONSchema.BaseSchema }

let catalog: readonly CapabilityEntry[] | undefined

export function getCapabilityCatalog(): readonly CapabilityEntry[] {
  catalog ??= capabilityNames.map((name) => ({
    name,
    ...toolInfo[name],
    inputSchema: publishArguments(toolSchemas[name]),
  }))
  return catalog
}

let manifest: Promise<CapabilityManifest> | undefined

export function getCapabilityManifest(): Promise<CapabilityManifest> {
  manifest ??= createManifest().catch((error) => {
    manifest = undefined
    throw error
  })
  return manifest
}

/** The fingerprint hangs on the order of keys, in the entries as in their schemas. */
async function createManifest(): Promise<CapabilityManifest> {
  const text = JSON.stringify({ version: EDITOR_API_VERSION, catalog: getCapabilityCatalog() })
  return {
    version: EDITOR_API_VERSION,
    catalogVersion: CATALOG_VERSION,
    fingerprint: await graphicBytesFingerprint(new TextEncoder().encode(text)),
    tools: [...capabilityNames],
  }
}

function publishArguments(schema: z.ZodType): z.core.JSONSchema.BaseSchema {
  return z.toJSONSchema(schema, {
    io: 'input',
    target: 'draft-7',
    override: ({ jsonSchema }) => publishTupleAsArray(jsonSchema),
  })
}

/** Agents read a list of equal items with a fixed length better than one schema for each place. */
function publishTupleAsArray(node: z.core.JSONSchema.BaseSchema): void {
  const { items } = node
  if (!Array.isArray(items)) return
  const [first, ...others] = items.map((item) => JSON.stringify(item))
  if (first === undefined || others.some((other) => other !== first)) return
  node.minItems = items.length
  node.maxItems = items.length
  node.items = items[0]
}

function byName<Value>(pick: (tool: ToolRecord) => Value): Readonly<Record<ToolName, Value>> {
  return Object.fromEntries(capabilityNames.map((name) => [name, pick(tools[name])])) as Record<
    ToolName,
    Value
  >
}
