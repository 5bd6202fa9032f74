/*
 * Takes the source of a scene script through evaluation, font loading, compiling and expression
 * checks to a finished scene, without writing to the project. It reads the open project for the
 * timeline's length, the ids in use and the shaders. A bad script or plan comes back as a failure
 * with issues, while a missing text measurer or asset is refused by throwing. When a recipe is run
 * anew, the ids of its last run are passed in and thread through most steps, so that its own
 * layers do not stand in its way.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { SafeArea } from '@quobrix/agent-core/records'
import { safeAreaRect } from '@quobrix/agent-core/safe-areas'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { compositionIndex } from '@/document/compositions/compositions'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Canvas, TimelineItem } from '@/document/records'
import { projectLayerFinder } from '@/executor/core/call-ids'
import { refuseInvalid } from '@/executor/core/errors'
import { validateSceneExpressions } from '@/executor/edits/scene/script-compositions'
import { sceneMediaIds } from '@/executor/media/asset-read-set'
import type { ScriptScene } from '@/executor/records'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { resolveMediaUrls } from '@/storage/library/media-urls'
import { sharedTextMeasurer } from '@/text/layout/text-layout'
import { compileScenePlan } from './compile-scene'
import { evaluatePlanScript, type ScriptFailure } from './evaluate-script'
import { SHORTEST_SCENE_SECONDS } from './scene-timing'
import { scriptAssetRecord } from './script-assets'
import { loadScriptFonts } from './text-nodes'

/**
 * Only the canvas is required. Without existingIds the script counts as a first run, and without
 * openMedia the media layers come back without addresses from here.
 */
export interface ScriptOptions {
  canvas: Canvas
  safeArea?: SafeArea
  values?: GraphicValues
  signal?: AbortSignal
  /** The layers of a recipe's last run, by node. */
  existingIds?: Readonly<Record<string, string>>
  /** Gives the media layers their addresses. */
  openMedia?: boolean
}

/** Runs a scene script as far as its layers; changes nothing. */
export async function compileSceneScript(
  source: string,
  { canvas, safeArea, values, signal, existingIds = {}, openMedia = false }: ScriptOptions,
): Promise<{ ok: true; scene: ScriptScene } | ScriptFailure> {
  const { fps } = canvas
  // The script is told how long the timeline is, but never less than the shortest scene, so an
  // empty timeline still gives it time to fill. It gets seconds: 150 frames at 30 fps become 5.
  const durationFrames = Math.max(
    secondsToFrames(SHORTEST_SCENE_SECONDS, fps),
    timelineEndWithout(existingIds),
  )
  const evaluated = await evaluatePlanScript(source, { canvas, duration: durationFrames / fps, values })
  if (!evaluated.ok) return { ...evaluated, message: `The script failed: ${evaluated.message}` }
  const { plan } = evaluated
  // The signal is looked at again after slow steps, so that a cancelled call stops before the next
  // one starts.
  signal?.throwIfAborted()
  await loadScriptFonts(plan)
  // Ids of the last run are left out of takenIds below. Otherwise the rebuilt layers would collide
  // with the very layers they replace.
  const kept = new Set(Object.values(existingIds))
  const items = projectItems()
  // The shader library is loaded only when a shader of the plan names an entry of it.
  const namesLibrary = plan.shaders.some((shader) => 'library' in shader)
  const shaderLibrary = namesLibrary ? await loadShaderLibrary() : []
  signal?.throwIfAborted()
  const compiled = compileScenePlan(plan, {
    canvas,
    durationFrames,
    newId,
    existingIds,
    shaderLibrary,
    safe: safeAreaRect(safeArea, canvas),
    measurer: sharedTextMeasurer() ?? refuseInvalid('Text cannot be measured here.'),
    layerIdOf: projectLayerFinder(),
    takenIds: new Set(items.flatMap(({ id }) => (kept.has(id) ? [] : id))),
    existingCompositionIds: compositionsOf(existingIds, items),
    assetOf: (assetId) => scriptAssetRecord(assetId, canvas),
    projectShaders: ShadersStore.getState().shaders,
  })
  // The first issue doubles as the message, and the full list travels along with it.
  if (!compiled.ok) return { ...compiled, message: firstOf(compiled.issues).message }
  const { scene } = compiled
  // The engine must be ready before the expressions are validated on the next line; scenes without
  // expressions skip the load.
  if (hasExpressions(scene)) await loadExpressionEngine()
  const issues = validateSceneExpressions(scene, kept)
  if (issues[0]) return { ok: false, message: issues[0].message, issues }
  signal?.throwIfAborted()
  // Media are opened last, so a scene that fails its checks never asks for addresses.
  return { ok: true, scene: openMedia ? await openSceneMedia(scene) : scene }
}

/** The scene with the addresses of its media. */
async function openSceneMedia(scene: ScriptScene): Promise<ScriptScene> {
  // An asset used by several layers is looked up once.
  const ids = [...new Set(sceneMediaIds(scene))]
  const urls = await resolveMediaUrls(ids)
  // One missing address refuses the whole scene, so no layer is left without its picture.
  if (ids.some((id) => !urls[id])) {
    refuseInvalid('An asset in the script could not be opened. Relink it and retry; nothing was changed.')
  }
  // Works down through nested compositions with the same addresses. Layers are copied rather than
  // changed, and those without media are passed on as they are.
  const open = (closed: ScriptScene): ScriptScene => ({
    ...closed,
    layers: closed.layers.map((layer) => {
      const { mediaId } = layer.item
      return mediaId ? { ...layer, item: { ...layer.item, src: urls[mediaId] } as typeof layer.item } : layer
    }),
    compositions: closed.compositions.map((composition) => ({
      ...composition,
      scene: open(composition.scene),
    })),
  })
  return open(scene)
}

/** Every layer of the scene, without those of its compositions. */
export function sceneItemIds({ layers }: ScriptScene): string[] {
  return layers.map(({ item }) => item.id)
}

/** Where the open timeline ends without the recipe that is built anew, which would only grow otherwise. */
export function timelineEndWithout(existingIds: Readonly<Record<string, string>>): number {
  // Leaves out the layers of the last run by id, and the layer that keeps the recipe by its layers
  // record. That second test compares object identity, so callers must pass the very record the
  // recipe holds; a copy would not match.
  const own = new Set(Object.values(existingIds))
  const others = ItemsStore.getState().items.filter(
    ({ id, recipe }) => !own.has(id) && recipe?.layers !== existingIds,
  )
  // The 0 keeps the result finite, since Math.max of nothing is -Infinity.
  return Math.max(0, ...others.map(itemEnd))
}

/** Of every timeline. */
function projectItems(): TimelineItem[] {
  // Ids have to be free across the whole project, so this looks past the open timeline, unlike
  // timelineEndWithout.
  return [...compositionIndex().byId.values()].flatMap(({ layers }) => layers)
}

/** What the precomps of a recipe play, by node. */
function compositionsOf(
  existingIds: Readonly<Record<string, string>>,
  items: readonly TimelineItem[],
): Map<string, string> {
  // Maps each layer to the composition it plays, if it plays one.
  const played = new Map(items.map(({ id, compositionId }) => [id, compositionId]))
  const found = Object.entries(existingIds).flatMap(([node, itemId]) => {
    // Nodes whose layer has been deleted, or plays no composition, drop out here.
    const compositionId = played.get(itemId)
    return compositionId ? [[node, compositionId] as const] : []
  })
  return new Map(found)
}

/**
 * Looks into nested compositions too, since a single expression deep inside already needs the
 * engine.
 */
function hasExpressions({ expressions, compositions }: ScriptScene): boolean {
  return expressions.length > 0 || compositions.some(({ scene }) => hasExpressions(scene))
}
