/*
 * Gives the 3D operations their shared lookups, refusals and record of changes. A refusal starts
 * as a code, takes its sentence from SCENE_REFUSALS and is thrown through refuseField with a
 * pointer to the field. Lookups of layers and assets either return what was asked for or throw
 * this way, so callers need no test of their own. The record is filled in place as operations are
 * applied.
 */
import { nearest } from '@quobrix/agent-core/wording/issues'
import type { TimelineItem } from '@/document/records'
import type { RefusalCode } from '@/scene3d/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { MediaMetadata } from '@/storage/records'
import { findClip } from '../../core/edit-transaction'
import { ToolCallError } from '../../core/errors'
import { editableClip } from '../edit-targets'
import { refuseField } from '../refusals'

/**
 * The codes of the 3D commands plus those raised only by the operations. As SCENE_REFUSALS is a
 * Record over this union, a code added here or to RefusalCode does not compile until it has a
 * sentence.
 */
type SceneRefusal =
  | RefusalCode
  | 'invalid_parent'
  | 'not_a_model'
  | 'asset_not_model'
  | 'asset_not_environment'
  | 'asset_not_image'
  | 'clip_not_found'
  | 'material_not_found'
  | 'screen_not_composition'

/** What each refusal says, with the way out. */
export const SCENE_REFUSALS: Record<SceneRefusal, string> = {
  not_found: 'This does not exist, or its track is locked. Read the timeline again.',
  not_a_camera: 'This layer is no camera. inspect_finishing tells which layers are.',
  camera_has_parent: 'This camera follows a parent already. Detach it with set_parent first.',
  camera_rotation_keyed:
    'The rotation of this camera is keyframed, so it cannot be framed. Remove those keys first.',
  layer_behind_camera:
    'This layer lies behind the camera, so the camera cannot focus on it. Frame the layer first.',
  not_a_light: 'This layer is no light. inspect_finishing tells which layers are.',
  too_many_lights: 'A scene takes at most 32 lights. Change or remove one of them.',
  too_many_shadow_lights: 'At most 8 lights cast shadows. Turn castsShadows off for another one first.',
  not_3d_capable:
    'This layer does not stand in 3D. Turn it on with set_layer_switches threeD where the layer can take it.',
  not_a_primitive:
    'This layer is no primitive: only those have a shape and a surface to set. A model takes materials.',
  extrusion_unsupported_layer: 'Only text and shapes take an extrusion.',
  per_character_needs_text: 'perCharacter3D applies to text only.',
  invalid_parent: 'The camera cannot follow this layer. Choose a null or another visual layer.',
  not_a_model: 'This layer is no model with a file of its own.',
  asset_not_model: 'This asset is no 3D model. Import a .glb or .gltf file.',
  asset_not_environment: 'This asset is no environment. Import an .hdr or .exr panorama, or give a preset.',
  asset_not_image: 'This asset is no image.',
  clip_not_found: 'The model has no animation of this name.',
  material_not_found: 'The model has no material of this name.',
  screen_not_composition:
    'This layer is no composition, so no model can show it. Turn it into one first, or name a composition layer.',
}

/** What the operations of one call made and changed, by layer id. */
export interface SceneEditRecord {
  /**
   * Models added and those whose settings changed. An id is pushed once per operation, so it can
   * occur twice.
   */
  modelItemIds: string[]
  /**
   * Also takes the id of an existing primitive whose shape or surface changed.
   */
  primitiveItemIds: string[]
  /**
   * Layers that setGeometry reports as turned 3D by the change, which can be fewer than the layers
   * it was given.
   */
  madeThreeD: string[]
  cameraItemIds: string[]
  lightItemIds: string[]
  orbitNullItemIds: string[]
  /**
   * Counts successful framings, not cameras: framing one camera twice adds two.
   */
  framed: number
  /**
   * By camera id, the rotations that framing set back.
   */
  rotationsReset: Record<string, string[]>
  /** The distance in px that a camera was focused at. */
  focused: Record<string, number>
  /** The changed properties whose keys still win. */
  keyed: Record<string, string[]>
}

/**
 * Builds new arrays and maps on each call. The operations push into them, so a shared constant
 * would carry the ids of one call into the next.
 */
export function emptySceneEdit(): SceneEditRecord {
  return {
    modelItemIds: [],
    primitiveItemIds: [],
    madeThreeD: [],
    cameraItemIds: [],
    lightItemIds: [],
    orbitNullItemIds: [],
    framed: 0,
    rotationsReset: {},
    focused: {},
    keyed: {},
  }
}

/**
 * Merges without duplicates: ['x'] noted earlier and ['x', 'y'] now give ['x', 'y']. An empty list
 * adds no entry, so a layer appears in keyed only when it has at least one such property.
 */
export function noteKeyed(record: SceneEditRecord, itemId: string, properties: readonly string[]): void {
  if (properties.length === 0) return
  record.keyed[itemId] = [...new Set([...(record.keyed[itemId] ?? []), ...properties])]
}

/**
 * Never returns, which lets callers use it as a branch of an expression that must yield a layer.
 * The suggestion key is left out altogether when there is none.
 */
export function refuseScene(code: SceneRefusal, pointer: string, suggestion?: string): never {
  return refuseField({ code, pointer, message: SCENE_REFUSALS[code], ...(suggestion && { suggestion }) })
}

/** For the answers of the 3D commands, which are a code when they refuse. */
export function unlessRefused<Answer>(answer: Answer | RefusalCode, pointer: string): Answer {
  // Tells a refusal by its being a string, so it suits only commands that succeed with something
  // else, such as an object or a number.
  return typeof answer === 'string' ? refuseScene(answer as RefusalCode, pointer) : (answer as Answer)
}

/** The layer to change that a field names. */
export function sceneLayer(itemId: string, pointer: string): TimelineItem {
  return atField(pointer, () => editableClip(itemId))
}

/** Of a layer that is only looked at. */
export function seenLayer(itemId: string, pointer: string): TimelineItem {
  return atField(pointer, () => findClip(itemId))
}

/**
 * Keeps order and length, on which callers rely to turn an index back into a pointer. The first
 * layer that fails throws, so later ones are not reported.
 */
export function sceneLayers(itemIds: readonly string[]): TimelineItem[] {
  return itemIds.map((itemId, index) => sceneLayer(itemId, `/itemIds/${index}`))
}

/** The asset that a field names, when it is of the kind that the code asks for. */
export function sceneAsset(
  assetId: string,
  pointer: string,
  code: 'asset_not_model' | 'asset_not_environment' | 'asset_not_image',
): MediaMetadata {
  const asset = getMediaMetadataById(assetId)
  if (!asset) return refuseScene('not_found', pointer)
  // The code picks both the test and the refusal. For example, asset_not_image lets an image/png
  // asset through and refuses a model file with that same code.
  const fits = {
    asset_not_model: asset.model !== undefined,
    asset_not_environment: asset.environment !== undefined,
    asset_not_image: asset.mimeType.startsWith('image/'),
  }
  return fits[code] ? asset : refuseScene(code, pointer)
}

export function checkKnownName(
  name: string,
  known: readonly string[],
  code: 'clip_not_found' | 'material_not_found',
  pointer: string,
): void {
  // The comparison is exact, capitals included. The closest known name is sent along as the
  // suggestion.
  if (!known.includes(name)) refuseScene(code, pointer, nearest(name, known))
}

/**
 * The clip lookups do not know which argument the id came from. Their refusal is thrown again with
 * the code not_found and this field's pointer, keeping the original message and the suggestion of
 * its first issue.
 */
function atField(pointer: string, find: () => TimelineItem): TimelineItem {
  try {
    return find()
  } catch (error) {
    // Errors that are not refusals pass through unchanged, so a programming error is not reported
    // as a missing layer.
    if (!(error instanceof ToolCallError)) throw error
    const { message, data } = error
    const suggestion = data?.errors?.[0]?.suggestion
    return refuseField({ code: 'not_found', pointer, message, ...(suggestion && { suggestion }) })
  }
}
