/*
 * Applies and removes presets on layers of the open timeline, as undoable commands. A request
 * reads its layer from the stores, or takes the state that an earlier request of the batch left in
 * a map, and is handed to the text, absolute or motion path by the kind of preset. Those paths
 * only compute a new layer; the stores are written once, after the last request. Refusals come
 * back as results with a reason and leave their layer unchanged.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { createLogger, newOperationId } from '@/base/logger'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { runHistoryCommand, runLongCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type { PresetApplyOptions, TextMotionSlot, TimelineItem } from '@/document/records'
import { TEXT_MOTION_PRESETS } from '@/document/records/text'
import type { PresetApplyResult } from '../records'
import {
  applyAbsolutePresetToItem,
  applyMotionPresetToItem,
  applyTextPresetToItem,
  type LayerApplication,
  type LayerSetting,
} from './apply-to-layer'
import { captionUnitFrames } from './caption-word-times'
import { findPreset } from './catalogue'
import type { Layer } from './layer-lanes'
import { applicationsByKeys, presetApplicationsOf, removeApplicationParts } from './preset-applications'
import { layoutTextMotionSlots } from './preset-plans'
import type { TextMotionSlotName } from './records'

export { presetApplicationsOf }

const log = createLogger('TextMotion')

interface PresetRequest {
  itemId: string
  presetId: string
  options?: PresetApplyOptions
  /** A saved preset of the older form then leaves the layer's own keys and text motion as they are. */
  merge?: boolean
}

/** One result a request; a layer that cannot have its preset does not stop the others. */
export function applyPresets(requests: readonly PresetRequest[]): PresetApplyResult[] {
  // Leaves before the command, so that an empty selection adds no step to the history.
  if (requests.length === 0) return []
  return runHistoryCommand('APPLY_PRESETS', () => runAtOnce(applyInTurn(requests)), detailsOf(requests))
}

/** The same while the page stays free: thousands of layers may be selected. */
export async function applyPresetsToMany(requests: readonly PresetRequest[]): Promise<PresetApplyResult[]> {
  const work = () => applyInTurn(requests)
  // When the long command answers with nothing, the batch runs again in one go. That repeats no
  // work on the stores, because the generator writes after its last request and starts with an
  // empty map each time.
  return (await runLongCommand('APPLY_PRESETS', work, detailsOf(requests))) ?? applyPresets(requests)
}

function detailsOf(requests: readonly PresetRequest[]): Record<string, unknown> {
  // A preset given to many layers is listed once.
  return { count: requests.length, presetIds: [...new Set(requests.map(({ presetId }) => presetId))] }
}

/**
 * The canvas is read once and holds for the whole batch, so a run that pauses between requests
 * measures all layers against the same size and rate.
 */
function* applyInTurn(requests: readonly PresetRequest[]): Generator<void, PresetApplyResult[]> {
  const canvas = openCanvas()
  // The newest state by item id. Two requests for one layer build on each other through it;
  // reading the stores again would lose the first, as it is not written yet.
  const changed = new Map<string, Layer>()
  const results: PresetApplyResult[] = []
  for (const request of requests) {
    results.push(applyToItem(request, canvas, changed))
    // The point at which a long run can let the page work; a synchronous run goes straight on.
    yield
  }
  writeLayers(...changed.values())
  return results
}

/** Puts a look into a motion slot of texts. Answers how many took it. */
export function applyTextMotionEffect(
  itemIds: readonly string[],
  slot: TextMotionSlotName,
  effect: TextMotionSlot,
): number {
  if (itemIds.length === 0) return 0
  const { presetId } = effect
  // Checked against the slot's own list, since a look may exist for one end of the text and not
  // for the other.
  if (!TEXT_MOTION_PRESETS[slot].some((id) => id === presetId)) {
    log.warn(`applyTextMotionEffect: preset '${presetId}' is not a '${slot}' preset`)
    return 0
  }
  const event = log.startEvent('applyTextMotionEffect', newOperationId())
  event.merge({ requested: itemIds.length, slot, presetId })
  try {
    const updated = runHistoryCommand(
      'APPLY_TEXT_MOTION',
      () => {
        const { itemById, _updateItems } = ItemsStore.getState()
        // Unknown ids, layers that are not texts and texts on locked tracks drop out here and are
        // missing from the count.
        const texts = itemIds
          .flatMap((id) => itemById.get(id) ?? [])
          .filter((item) => item.type === 'text' && !isTrackLocked(item.trackId))
        // The effect in the other slot is carried over; one already in this slot is replaced.
        _updateItems(texts.map((item) => [item.id, { textMotion: { ...item.textMotion, [slot]: effect } }]))
        return texts.length
      },
      { count: itemIds.length, slot },
    )
    event.success({ updated })
    return updated
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** Answers how many there were. */
export function removePresetApplications(
  applications: readonly { itemId: string; applicationId: string }[],
): number {
  if (applications.length === 0) return 0
  return runHistoryCommand(
    'REMOVE_PRESETS',
    () => {
      // Holds the layers between removals, so a second application on the same layer is taken from
      // what the first removal left.
      const changed = new Map<string, Layer>()
      const removed = applications.filter(({ itemId, applicationId }) => {
        const layer = changed.get(itemId) ?? layerWithKeys(itemId)
        const application =
          layer &&
          !isTrackLocked(layer.item.trackId) &&
          presetApplicationsOf(layer.item, layer.keyframes).find((entry) => entry.id === applicationId)
        // An application named twice counts once: the second time, the layer in the map no longer
        // has it.
        if (application) changed.set(itemId, removeApplicationParts(layer, application))
        return Boolean(application)
      })
      writeLayers(...changed.values())
      return removed.length
    },
    { count: applications.length },
  )
}

/** The timeline frame at which each look on the layer ends; its keys are those of the open timeline when left out. */
export function motionPresetSlots(
  item: TimelineItem,
  keyframes = KeyframesStore.getState().getKeyframesForItem(item.id),
): { slot: string; toFrame: number }[] {
  const keyed = applicationsByKeys(keyframes)
  // Key frames count from the clip, so its start is added: a look with keys on 0 and 15, on a clip
  // that starts at 100, ends at 115. A look without keys, such as a bare modifier, has no end and
  // is left out.
  const looks = presetApplicationsOf(item, keyframes).flatMap(({ id, slot }) => {
    const frames = keyed.get(id)?.frames
    return frames ? [{ slot, toFrame: item.from + Math.max(...frames) }] : []
  })
  const texts = item.type === 'text' ? layoutTextMotionSlots(item) : []
  return [...looks, ...texts.map(({ slot, toFrame }) => ({ slot, toFrame }))]
}

/** Writes what is new of the layers. */
export function writeLayers(...layers: readonly Layer[]): void {
  const { itemById, _updateItems } = ItemsStore.getState()
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  _updateItems(
    layers.map(({ item }) => {
      const before = itemById.get(item.id)
      // Compared by identity, so a changed list has to be a new array; one altered in place would
      // not be noticed. A field that was taken away differs as well and is passed on as undefined.
      const news = WRITTEN_FIELDS.filter((field) => item[field] !== before?.[field])
      return [item.id, Object.fromEntries(news.map((field) => [field, item[field]]))]
    }),
  )
  // Layers whose keys are the very record in the store are skipped, as are those without a record.
  setItemKeyframes(
    ...layers.flatMap(({ item, keyframes }) =>
      keyframes && keyframes !== getKeyframesForItem(item.id) ? [keyframes] : [],
    ),
  )
}

/**
 * The only item fields that get from a computed layer into the store. A preset part kept in a
 * further field is lost without a sign unless the field is added here.
 */
const WRITTEN_FIELDS = [
  'effects',
  'motionModifiers',
  'motionLayers',
  'textMotion',
  'textAnimators',
  'textChanges',
  'textCaret',
  'parkedExitIds',
] as const satisfies readonly (keyof TimelineItem)[]

export function layerWithKeys(itemId: string): Layer | undefined {
  const item = ItemsStore.getState().itemById.get(itemId)
  return item && { item, keyframes: KeyframesStore.getState().getKeyframesForItem(itemId) }
}

function applyToItem(request: PresetRequest, canvas: Canvas, changed: Map<string, Layer>): PresetApplyResult {
  const { itemId, presetId } = request
  const layer = changed.get(itemId) ?? layerWithKeys(itemId)
  if (!layer) return { itemId, presetId, status: 'skipped', reason: 'missing_layer' }
  // A locked track is answered like a preset of the wrong kind; there is no reason of its own for
  // it.
  const application = isTrackLocked(layer.item.trackId)
    ? ({ status: 'skipped', reason: 'not_applicable' } as const)
    : applyToLayer(layer, request, canvas)
  if (application.status === 'skipped') return { itemId, presetId, ...application }
  // Reached by applied requests alone, so a refused one leaves the state for the next request
  // untouched.
  changed.set(itemId, application.layer)
  const { applicationId, replaced, skippedParts } = application
  return {
    itemId,
    presetId,
    status: 'applied',
    applicationId,
    ...(replaced.length > 0 && { replaced }),
    ...(skippedParts.length > 0 && { skippedParts }),
  }
}

function applyToLayer(
  layer: Layer,
  { presetId, options = {}, merge }: PresetRequest,
  canvas: Canvas,
): LayerApplication {
  const { preset } = findPreset(presetId)
  if (!preset) return { status: 'skipped', reason: 'unknown_preset' }
  const setting = settingFor(layer.item, canvas)
  // The library is asked first, because a saved text preset also has an entry and would otherwise
  // fall into the paths for motion.
  if (preset.library === 'text') {
    return applyTextPresetToItem(layer, preset, timedByWords(layer.item, options, setting.fps), setting)
  }
  if ('entry' in preset && preset.entry.capture === 'absolute') {
    return applyAbsolutePresetToItem(layer, preset, preset.entry.legacy, { ...setting, merge })
  }
  return applyMotionPresetToItem(layer, preset, options, setting)
}

type Canvas = Pick<LayerSetting, 'fps' | 'frame'>

function openCanvas(): Canvas {
  const { width, height, fps } = getTimelineForComposition(
    CompositionNavigationStore.getState().activeCompositionId,
  )
  return { fps, frame: { width, height } }
}

/**
 * Trims blocked frames from both ends: with 0 to 4 and 95 to 99 of a 100-frame clip blocked, the
 * room is 5 to 94. If every frame is blocked the two bounds cross and there is no room. Frames
 * between the bounds are not examined, which is why the test for a single frame is handed on too.
 */
function settingFor({ id, durationInFrames }: TimelineItem, canvas: Canvas): LayerSetting {
  const takesKey = (frame: number) => isOutsideTransitionRegion(id, frame)
  let [from, to] = [0, durationInFrames - 1]
  while (from <= to && !takesKey(from)) from++
  while (from <= to && !takesKey(to)) to--
  return { ...canvas, takesKey, room: from <= to ? { from, to } : undefined }
}

/** With the moments at which a caption's words are spoken, where one was named. */
export function timedByWords(
  item: TimelineItem,
  options: PresetApplyOptions,
  fps: number,
): PresetApplyOptions {
  const caption = ItemsStore.getState().itemById.get(options.wordsFrom ?? '')
  // Options come back as they are when the named layer is not a caption or the target is not a
  // text.
  if (caption?.type !== 'subtitle' || item.type !== 'text') return options
  const unitFrames = captionUnitFrames(item, caption, fps)
  // Timing by words is forced only if some were matched; otherwise the preset keeps its own pace.
  return unitFrames.length > 0 ? { ...options, basedOn: 'words', unitFrames } : options
}
