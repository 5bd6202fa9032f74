/*
 * Turns a scene written by a script into the records of the document, and checks and sets its
 * expressions. Layers, tracks and keyframes are built without touching the stores, so a scene can
 * be reviewed before it is placed. For the checks, the scene is laid over what the document holds,
 * and a layer of the scene hides a stored one with the same id. Nested compositions go through the
 * same steps recursively. Expressions are written to the open timeline, so the items they belong
 * to have to be there first.
 */
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { checkExpression } from '@/animation/drivers/expression-checks'
import { newId } from '@/base/ids'
import { type CompositionEntry, overlayCompositionIndex } from '@/document/compositions/composition-rules'
import { allCompositions, compositionIndex } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { byFrame } from '@/document/core/keyframe-edits'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { propertyOwner } from '@/document/core/ownership'
import type { Canvas, Composition, ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { removePropertyExpression, setPropertyExpression } from '@/editing/keys/property-drivers'
import { mergeScene3d } from '@/scene3d/placement/scene-settings'
import { refuseInvalid } from '../../core/errors'
import type { ReviewTimeline, SceneComposition, ScriptScene } from '../../records'
import { drivenPropertyRefusal } from '../finishing/driven-properties'
import { scriptTracks } from './scene-tracks'

export interface TimelineRecords {
  items: TimelineItem[]
  tracks: Track[]
  keyframes: ItemKeyframes[]
}

export interface SceneExpressionIssue {
  pointer: '/animations'
  message: string
  code?: 'dependency_cycle'
}

/**
 * One shared object whose arrays are handed out as they are, so they have to be treated as
 * read-only.
 */
export const EMPTY_TIMELINE: TimelineRecords = { items: [], tracks: [], keyframes: [] }

/**
 * For a scene whose open timeline has no entry in the composition index.
 */
const NO_PROJECT_CANVAS: Canvas = { ...DEFAULT_CANVAS, textParentScale: 'scale' }

/** Runs edits on another timeline's content; the open one is back afterwards, after a throw as well. */
export function withTimelineState(state: TimelineRecords, apply: () => void): TimelineRecords {
  // Read before the first write, as this is what the finally block puts back.
  const open = readState()
  // The write is inside the try as well, so one that fails halfway is also undone. The edited
  // content is read before the open one returns. The callback has to finish synchronously:
  // anything it awaited would run on the open timeline.
  try {
    writeState(state)
    apply()
    return readState()
  } finally {
    writeState(open)
  }
}

/** Marked with its settings as made by a script. */
export function buildSceneComposition(
  { compositionId: id, name, fps, width, height, durationInFrames, backgroundColor, scene }: SceneComposition,
  state: TimelineRecords,
): Composition {
  // The environment goes through the merge by itself to get its stored form, in which a preset
  // such as sunset becomes a source of kind preset. The other settings are taken as the scene
  // gives them.
  const { environment, ...scene3d } = scene.scene3d ?? {}
  const settings = {
    name,
    fps,
    width,
    height,
    durationInFrames,
    backgroundColor,
    ...(scene.scene3d && { scene3d: { ...scene3d, ...mergeScene3d({}, { environment }) } }),
  }
  // The copy under agentSettings is a deep one, so a later change within the composition's own
  // settings does not alter the record of what the script set.
  return {
    id,
    editorKind: 'composite-2d',
    ...state,
    transitions: [],
    ...settings,
    agentSettings: structuredClone(settings),
  }
}

/** Problems of the expressions of a scene that is not placed yet, those of nested compositions first. */
export function validateSceneExpressions(
  scene: ScriptScene,
  /** The layers whose place the scene takes. */
  replacedIds: ReadonlySet<string>,
): SceneExpressionIssue[] {
  // Read once, so the checks and the composition index see the same document.
  const state = readState()
  return checkExpressions(scene, state, replacedIds, sceneCompositionIndex(scene, state))
}

/** With the ids of rebuilt items only these are written, and what a person owns on them stays. */
export function applySceneExpressions(scene: ScriptScene, rebuiltItemIds?: ReadonlySet<string>): void {
  // An item that is not in the store counts as not owned.
  const isOwnedByPerson = (itemId: string, property: string) => {
    const item = ItemsStore.getState().itemById.get(itemId)
    return item !== undefined && propertyOwner(item.ownership, property) === 'person'
  }
  // Old expressions go first, or one that the script has dropped would stay on its item. Without a
  // set of rebuilt items nothing is removed.
  for (const itemId of rebuiltItemIds ?? []) {
    for (const { targetProperty } of expressionsOf(itemId)) {
      if (!isOwnedByPerson(itemId, targetProperty)) removePropertyExpression(itemId, targetProperty)
    }
  }
  for (const { itemId, property, source, enabled } of scene.expressions) {
    // Without the set every expression of the scene is written, whoever owns the property.
    if (rebuiltItemIds && (!rebuiltItemIds.has(itemId) || isOwnedByPerson(itemId, property))) continue
    const expression = { type: 'expression' as const, targetProperty: property, source, enabled }
    setPropertyExpression(itemId, expression, { checked: true })
    // Read back from the store, since the call above may have set nothing. Property and source
    // have to match; whether it is enabled is not compared.
    const isSet = expressionsOf(itemId).some(
      (stored) => stored.targetProperty === property && stored.source === source,
    )
    if (isSet) continue
    const message = `The expression on ${property} of “${itemId}” could not be set.`
    refuseInvalid(message, { errors: [{ code: 'invalid', pointer: '/source', message }] })
  }
}

/** The scene as the reviews read a timeline. */
export function sceneTimeline(scene: ScriptScene, canvas: Canvas): ReviewTimeline {
  const compositionById = new Map<string, Composition>()
  // Puts compositions of every depth into one flat map by id. Size and frame rate come from each
  // composition, and the rest of the canvas from the one handed in.
  const addNested = ({ compositions }: ScriptScene) => {
    for (const composition of compositions) {
      const state = placedState(composition.scene, nestedCompositionCanvas(composition, canvas))
      compositionById.set(composition.compositionId, buildSceneComposition(composition, state))
      addNested(composition.scene)
    }
  }
  addNested(scene)
  const { fps, width, height } = canvas
  const placed = placedState(scene, canvas)
  // A transition lies on the track of its left layer, which therefore has to be a layer of this
  // scene.
  const trackIds = new Map(placed.items.map(({ id, trackId }) => [id, trackId]))
  const transitions = scene.transitions.map(({ leftItemId, rightItemId, durationFrames }) => ({
    id: newId(),
    leftClipId: leftItemId,
    rightClipId: rightItemId,
    trackId: trackIds.get(leftItemId)!,
    durationInFrames: durationFrames,
    alignment: 0,
    type: 'crossfade' as const,
    presentation: 'fade',
    timing: 'linear' as const,
  }))
  return { ...placed, transitions, compositionById, fps, width, height }
}

/** Its layers and their animation, with what the timeline holds besides. */
function sceneEvaluationParts(
  scene: ScriptScene,
  { items, keyframes }: Pick<TimelineRecords, 'items' | 'keyframes'>,
): { layers: TimelineItem[]; entries: ItemKeyframes[] } {
  // A stored item with the id of a scene layer gives way together with its keyframes. A layer that
  // the scene leaves still thus does not pick up old animation.
  const made = new Set(scene.layers.map(({ item }) => item.id))
  return {
    layers: [...scene.layers.map(({ item }) => item), ...items.filter(({ id }) => !made.has(id))],
    entries: [...sceneKeyframes(scene), ...keyframes.filter(({ itemId }) => !made.has(itemId))],
  }
}

export function nestedCompositionCanvas({ width, height, fps }: SceneComposition, parent: Canvas): Canvas {
  // Whatever the composition does not set itself, such as the scaling of text with its parent,
  // comes from the parent canvas.
  return { ...parent, width, height, fps }
}

/** The animation of each layer, as the keyframes store holds it. */
export function sceneKeyframes(scene: ScriptScene): ItemKeyframes[] {
  // Layers without animation get no entry at all.
  return scene.layers.flatMap(({ item }) => layerKeyframes(item.id, scene) ?? [])
}

type SceneAnimation = Pick<
  ScriptScene,
  'keyframes' | 'vectorKeyframes' | 'discreteKeyframes' | 'behaviours' | 'expressions'
>

/** That of one layer; undefined where nothing moves it. */
export function layerKeyframes(itemId: string, scene: SceneAnimation): ItemKeyframes | undefined {
  const isOwn = (entry: { itemId: string }) => entry.itemId === itemId
  const scalars = lanesOf(scene.keyframes.filter(isOwn)).map(([property, keys]) => {
    // The color space is given per key but stored per property: one key with srgb marks the whole
    // lane, and the field is taken off the keys.
    const isPlain = keys.some(({ colorInterpolation }) => colorInterpolation === 'srgb')
    const keyframes = keys.map(({ colorInterpolation: _space, ...key }) => key)
    return { property, ...(isPlain && { colorInterpolation: 'srgb' as const }), keyframes }
  })
  const vectors = lanesOf(scene.vectorKeyframes.filter(isOwn))
  const switches = lanesOf(scene.discreteKeyframes.filter(isOwn))
  const behaviours = scene.behaviours.filter(isOwn).map(({ behaviour }) => behaviour)
  const expressions = scene.expressions.filter(isOwn)
  const lists = [scalars, vectors, switches, behaviours, expressions]
  // No entry instead of an empty one, so callers can drop the layer.
  if (lists.every((list) => list.length === 0)) return undefined
  // The list of scalar properties is there even when it is empty, while the other lists appear
  // only with content.
  return {
    itemId,
    properties: scalars,
    ...(vectors.length > 0 && {
      vectorProperties: vectors.map(([property, keyframes]) => ({ property, keyframes })),
    }),
    ...(switches.length > 0 && {
      discreteProperties: switches.map(([property, keyframes]) => ({ property, keyframes })),
    }),
    ...(behaviours.length > 0 && { behaviours }),
    ...(expressions.length > 0 && {
      expressions: expressions.map(({ property, source, enabled }) => ({
        type: 'expression',
        targetProperty: property,
        source,
        enabled,
      })),
    }),
  }
}

function lanesOf<Key extends { itemId: string; property: string; frame: number }>(keys: readonly Key[]) {
  type Stored = Omit<Key, 'itemId' | 'property'> & { id: string }
  // Properties keep the order in which they first appear. Each key gets a new id and loses the two
  // fields that the surrounding record already tells.
  const lanes = new Map<Key['property'], Stored[]>()
  for (const { itemId: _item, property, ...key } of keys) {
    const lane = lanes.get(property) ?? []
    lanes.set(property, lane)
    lane.push({ ...key, id: newId() })
  }
  // The arrays were made above, so sorting them in place leaves the scene's own keys alone.
  return Array.from(lanes, ([property, lane]) => [property, lane.sort(byFrame)] as const)
}

function placedState(scene: ScriptScene, canvas: Canvas): TimelineRecords {
  // Packed as if the timeline had no tracks yet. The map is keyed by the layer objects themselves,
  // so the lookup below needs the same objects and not copies.
  const { tracks, trackOf } = scriptTracks(scene.layers, [], canvas)
  return {
    items: scene.layers.map((layer) => ({ ...layer.item, trackId: trackOf.get(layer)! })),
    tracks,
    keyframes: sceneKeyframes(scene),
  }
}

function checkExpressions(
  scene: ScriptScene,
  { items, keyframes }: TimelineRecords,
  replacedIds: ReadonlySet<string>,
  compositions: ReturnType<typeof compositionIndex>,
): SceneExpressionIssue[] {
  // Inner scenes are checked against what the document holds under their id, which is nothing for
  // a new composition. The index is the same at every depth, so expressions can be followed across
  // compositions.
  const nested = scene.compositions.flatMap(({ compositionId, scene: inner }) =>
    checkExpressions(inner, stateOfComposition(compositionId), replacedIds, compositions),
  )
  if (scene.expressions.length === 0) return nested
  // Layers about to be replaced do not count as existing, so an expression cannot lean on one of
  // them.
  const others = items.filter(({ id }) => !replacedIds.has(id))
  const { layers, entries } = sceneEvaluationParts(scene, { items: others, keyframes })
  const own = scene.expressions.flatMap(({ itemId, property, source }): SceneExpressionIssue[] => {
    const item = layers.find(({ id }) => id === itemId)
    const subject = `The expression on ${property} of ${quoteOutside(item?.label || itemId)}`
    // A property that cannot be driven is told first and ends the check of this expression. An
    // item that is not found skips this step and is left to the check below.
    const refusal = item && drivenPropertyRefusal(item, property)
    if (refusal) return [{ pointer: '/animations', message: `${subject}: ${refusal}` }]
    const exists = (id: string) => layers.some((layer) => layer.id === id)
    const problem = checkExpression({
      itemId,
      property,
      source,
      keyframes: entries,
      exists,
      layers,
      compositions,
    })
    if (!problem) return []
    // Only a cycle keeps its code; other problems are told by their message alone.
    return [
      {
        pointer: '/animations',
        message: `${subject}: ${problem.message}`,
        ...(problem.code === 'dependency_cycle' && { code: problem.code }),
      },
    ]
  })
  return [...nested, ...own]
}

function sceneCompositionIndex(scene: ScriptScene, state: TimelineRecords) {
  const index = compositionIndex()
  // The timeline outside of any composition is listed in the index under main.
  const openId = CompositionNavigationStore.getState().activeCompositionId ?? 'main'
  const open = index.byId.get(openId)
  const canvas = open?.canvas ?? NO_PROJECT_CANVAS
  const partsOf = (inner: ScriptScene, held: TimelineRecords) => {
    const { layers, entries } = sceneEvaluationParts(inner, held)
    return { layers, entries }
  }
  // Each composition takes its canvas from its direct parent, and its own canvas is then the
  // parent for those inside it.
  const nestedEntries = (inner: ScriptScene, parent: Canvas): CompositionEntry[] =>
    inner.compositions.flatMap((composition) => {
      const { compositionId: id, name } = composition
      const own = nestedCompositionCanvas(composition, parent)
      const parts = partsOf(composition.scene, stateOfComposition(id))
      return [{ id, name, canvas: own, ...parts }, ...nestedEntries(composition.scene, own)]
    })
  // The scene's layers are added to the open timeline's entry only if there is one; the nested
  // compositions are added in either case.
  return overlayCompositionIndex(index, [
    ...(open ? [{ ...open, ...partsOf(scene, state) }] : []),
    ...nestedEntries(scene, canvas),
  ])
}

function stateOfComposition(id: string): TimelineRecords {
  // An id that the document does not know yet gives an empty timeline, and a composition stored
  // without keyframes gives an empty list.
  const {
    items,
    tracks,
    keyframes = [],
  } = allCompositions().find((known) => known.id === id) ?? EMPTY_TIMELINE
  return { items, tracks, keyframes }
}

function expressionsOf(itemId: string) {
  return KeyframesStore.getState().getKeyframesForItem(itemId)?.expressions ?? []
}

/**
 * Holds the stores' own arrays and no copies. Restoring them in withTimelineState thus relies on
 * edits that replace these arrays instead of changing them in place.
 */
function readState(): TimelineRecords {
  const { items, tracks } = ItemsStore.getState()
  return { items, tracks, keyframes: KeyframesStore.getState().keyframes }
}

function writeState({ items, tracks, keyframes }: TimelineRecords): void {
  const { setTracks, setItems } = ItemsStore.getState()
  // The tracks go in before the items, which refer to them by trackId.
  setTracks(tracks)
  setItems(items)
  KeyframesStore.getState().setKeyframes(keyframes)
}
