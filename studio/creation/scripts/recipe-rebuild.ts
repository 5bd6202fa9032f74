/*
 * Runs a recipe group's script again in two stages: rebuildRecipe compiles the script and settles
 * its settings without touching the timeline, and applyRecipeRebuild then brings the result into
 * the stores. The stages are apart because the first is asynchronous and can fail, while the
 * second has to fit in one undo step. For changes by hand, a queue for each group joins waiting
 * values and runs both stages in turn. Shaders with unchanged source are mapped back to the types
 * of the last run before anything is applied.
 */
import {
  fittingGraphicValues,
  type GraphicControl,
  type GraphicValues,
} from '@quobrix/agent-core/graphics/controls'
import type { RecipeSpec } from '@quobrix/agent-core/plan/recipes'
import type { VideoKind } from '@quobrix/agent-core/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, reasonOf } from '@/base/text-error'
import { isRecipeGroup } from '@/document/compositions/recipes'
import { setEditOrigin } from '@/document/core/edit-follow-ups'
import { runHistoryCommand } from '@/document/core/history'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Canvas, ControllerItem, EffectEntry, Placed, TimelineItem } from '@/document/records'
import type { RebuildReceiptData, ScriptScene } from '@/executor/records'
import { checkScriptScene } from '@/executor/review/script-scenes'
import type { PlanIssue } from '../records'
import { relandAlignedClips } from './aligned-clips'
import { addSceneShaders } from './place-scene'
import { projectItemIds, type RebuiltLayers, reconcileScene } from './recipe-layers'
import { compileSceneScript, timelineEndWithout } from './run-script'
import { EMPTY_RECIPE, layerIdsByNode, resolveSettings } from './scene-edit'

export type RecipeGroup = ControllerItem & { recipe: RecipeSpec }

/**
 * The outcome of a run that has not been applied yet; it holds what applyRecipeRebuild writes to
 * the group afterwards.
 */
export interface RecipeRebuild {
  scene: ScriptScene
  source: string
  /** Of every setting that the script declares. */
  values: GraphicValues
}

const NO_RECIPE = newReason('errors.recipeGone')

/** Runs the group's script again; changes nothing. */
export async function rebuildRecipe(
  group: RecipeGroup,
  request: { source?: string; values?: GraphicValues; openMedia?: boolean },
  canvas: Canvas,
  signal?: AbortSignal,
): Promise<{ ok: true; rebuild: RecipeRebuild } | { ok: false; message: string; issues: PlanIssue[] }> {
  const { recipe } = group
  const { source = recipe.source, openMedia } = request
  // Requested values win over stored ones, and settings the request does not name keep what is
  // stored.
  const values = { ...recipe.values, ...request.values }
  const { safeArea, layers: existingIds } = recipe
  try {
    // Only a throw matters here, as the result is dropped: with an unchanged script the stored
    // controls still hold, so a refused value ends the rebuild before the script is run.
    if (source === recipe.source) resolveSettings(recipe.controls, values)
    const run = await compileSceneScript(source, { canvas, safeArea, values, signal, existingIds, openMedia })
    if (!run.ok) return run
    if (run.scene.layers.length === 0) return { ok: false, message: EMPTY_RECIPE, issues: [] }
    const { controls } = run.scene
    const fitting = fittingGraphicValues(controls, recipe.values)
    // Outgrown means stored, not among the fitting values and not named by the request. If the new
    // controls no longer accept a stored size of 12, the script runs once more without it; a size
    // in the request is left to resolveSettings instead.
    const isOutgrown = ({ id }: GraphicControl) =>
      Object.hasOwn(recipe.values, id) && !Object.hasOwn(fitting, id) && request.values?.[id] === undefined
    // A revised script may take less than what is stored of its settings: then its own values count.
    if (controls.some(isOutgrown)) {
      return rebuildRecipe({ ...group, recipe: { ...recipe, values: fitting } }, request, canvas, signal)
    }
    // Drops values for settings that the script no longer declares, so they are neither resolved
    // nor stored again.
    const declared = Object.entries(values).filter(([id]) => controls.some((control) => control.id === id))
    const resolved = resolveSettings(controls, Object.fromEntries(declared))
    const scene = reuseShaders(run.scene, projectEffects(existingIds))
    return { ok: true, rebuild: { scene, source, values: resolved } }
  } catch (error) {
    // Cancelling is thrown on to the caller and not reported as a failed script.
    signal?.throwIfAborted()
    return { ok: false, message: (error as Error).message, issues: [] }
  }
}

/** Inside the caller's undo step. What the person changed, deleted or protects stays so. */
export function applyRecipeRebuild(
  group: RecipeGroup,
  { scene, source, values }: RecipeRebuild,
  canvas: Canvas,
  { made, kind }: { made?: string; kind?: VideoKind } = {},
): RebuildReceiptData & RebuiltLayers {
  const { recipe, id } = group
  // Checked before the layers change, against the end of the timeline without the last run's
  // layers.
  const motion = checkScriptScene(scene, canvas, timelineEndWithout(recipe.layers), kind)
  addSceneShaders(scene)
  // The project's item ids are collected before any layer changes. Without made, this timeline's
  // new layers get no mark here, while those inside compositions are marked with the recipe's id.
  const result = reconcileScene(
    scene,
    {
      canvas,
      recorded: recipe.layers,
      existed: projectItemIds(),
      inside: made ?? `recipe:${id}`,
      ...(made && { made }),
    },
    group,
  )
  const { itemById, _updateItem } = ItemsStore.getState()
  const layers = scene.layers.flatMap(({ item }) => itemById.get(item.id) ?? [])
  const from = Math.min(group.from, ...layers.map((item) => item.from))
  // The group is stretched over its layers: with layers over 30 to 90 and 60 to 150 it starts at
  // 30 and lasts 120 frames. With no layer left it keeps its own start and end.
  const start = layers.length > 0 ? Math.min(...layers.map((item) => item.from)) : from
  const end = layers.length > 0 ? Math.max(...layers.map(itemEnd)) : itemEnd(group)
  // The layer ids stored here are what the next run gets as its earlier layers, so they have to
  // come from the scene just applied.
  _updateItem(id, {
    from: start,
    durationInFrames: Math.max(1, end - start),
    recipe: { ...recipe, source, values, controls: scene.controls, layers: layerIdsByNode(scene) },
  })
  // Comes last, when layers and group have their final times.
  const sounds = relandAlignedClips(canvas.fps)
  return {
    recipeId: id,
    ...result,
    ...(sounds.length > 0 && { sounds }),
    ...(scene.leftOut && { leftOut: scene.leftOut }),
    ...(motion.length > 0 && { motion }),
  }
}

/**
 * The tail of each group's queue; later requests chain onto it.
 */
const running = new Map<string, Promise<Reason | null>>()
/**
 * Values that no rebuild has picked up yet, by group.
 */
const latest = new Map<string, GraphicValues>()

/** For the inspector: one rebuild a group at a time, the last with the latest values. */
export function regenerateRecipeWithValues(
  groupId: string,
  values: GraphicValues,
  canvas: Canvas,
): Promise<Reason | null> {
  // Merged rather than replaced, so a change to one setting does not lose a waiting change to
  // another.
  latest.set(groupId, { ...latest.get(groupId), ...values })
  const before = running.get(groupId) ?? Promise.resolve(null)
  const next = before.then((message) => {
    const wanted = latest.get(groupId)
    // An earlier link has already taken these values. If two changes arrive during a rebuild, the
    // next link applies both, and the one after it finds nothing and passes on the same result.
    if (!wanted) return message
    latest.delete(groupId)
    return rebuildByHand(groupId, wanted, canvas)
  })
  running.set(groupId, next)
  return next.finally(() => {
    // Only the last link clears the entry; an earlier one would cut off a rebuild that is still
    // waiting.
    if (running.get(groupId) === next) running.delete(groupId)
  })
}

/**
 * Failures are returned as a Reason, not thrown. The queue has no rejection handler, so a rejected
 * link would make those chained behind it reject too.
 */
async function rebuildByHand(groupId: string, values: GraphicValues, canvas: Canvas): Promise<Reason | null> {
  try {
    const group = findRecipeGroup(groupId)
    if (!group) return NO_RECIPE
    const run = await rebuildRecipe(group, { values, openMedia: true }, canvas)
    if (!run.ok) return reasonOf(run.message, 'errors.recipeFailed')
    // Looked up again because the group may have been changed or deleted while the script ran; the
    // rebuild is applied to its present state.
    const current = findRecipeGroup(groupId)
    if (!current) return NO_RECIPE
    runHistoryCommand(
      'REGENERATE_RECIPE',
      () => {
        // The script made these changes: none of them is to count as the person's own.
        setEditOrigin('agent')
        applyRecipeRebuild(current, run.rebuild, canvas, { made: `recipe:${groupId}` })
      },
      { name: current.recipe.name },
    )
    return null
  } catch (error) {
    return reasonOf(error, 'errors.recipeFailed')
  }
}

export function findRecipeGroup(itemId: string): RecipeGroup | undefined {
  const item = ItemsStore.getState().itemById.get(itemId)
  return item && isRecipeGroup(item) ? item : undefined
}

/** Effects of the last run's layers, by layer and entry. */
function projectEffects(existingIds: Readonly<Record<string, string>>): Map<string, string> {
  // Matching by place works because the script is run with the existing layer ids, so a layer can
  // come back under the same id.
  const { itemById } = ItemsStore.getState()
  const entries = Object.values(existingIds).flatMap(
    (id) => itemById.get(id)?.effects?.map((entry) => [id, entry] as const) ?? [],
  )
  return new Map(entries.map(([id, entry]) => [effectPlace(id, entry), entry.effect.gpuEffectType]))
}

/** A shader that the last run declared serves again in the place of its new copy. */
function reuseShaders(scene: ScriptScene, known: ReadonlyMap<string, string>): ScriptScene {
  const { shaders = [] } = scene
  if (shaders.length === 0) return scene
  const kept = ShadersStore.getState().shaders
  // An effect type contains the id of its shader, which is how the two are linked.
  const shaderOf = (type: string, list: typeof shaders) => list.find(({ id }) => type.includes(id))
  const oldTypes = new Map<string, string>()
  eachItem(scene, (item) => {
    for (const entry of item.effects ?? []) {
      const type = entry.effect.gpuEffectType
      const old = known.get(effectPlace(item.id, entry))
      const made = shaderOf(type, shaders)
      const before = old && shaderOf(old, kept)
      // Reuse needs the same layer and entry as before and an identical source. The first match in
      // visiting order settles a type, so all its uses get the same old one.
      if (made && before && before.source === made.source && !oldTypes.has(type)) oldTypes.set(type, old)
    }
  })
  const retyped = (item: Placed): Placed =>
    item.effects ? patchItem(item, { effects: item.effects.map((entry) => withType(entry, oldTypes)) }) : item
  // Keyframe properties name the effect type too, so they are rewritten together with the effects,
  // at every depth; otherwise the keys would point at a type that no layer has.
  const rewrite = (part: ScriptScene): ScriptScene => ({
    ...part,
    layers: part.layers.map((layer) => ({ ...layer, item: retyped(layer.item) })),
    keyframes: part.keyframes.map((key) => ({ ...key, property: renamed(key.property, oldTypes) })),
    compositions: part.compositions.map((inner) => ({ ...inner, scene: rewrite(inner.scene) })),
  })
  const replaced = [...oldTypes.keys()]
  // The replaced copies are left out, as their effects now use the shader already in the store.
  return {
    ...rewrite(scene),
    shaders: shaders.filter(({ id }) => !replaced.some((type) => type.includes(id))),
  }
}

function withType(entry: EffectEntry, types: ReadonlyMap<string, string>): EffectEntry {
  const gpuEffectType = types.get(entry.effect.gpuEffectType)
  return gpuEffectType ? { ...entry, effect: { ...entry.effect, gpuEffectType } } : entry
}

function renamed(property: string, types: ReadonlyMap<string, string>): string {
  // The closing colon keeps a type from matching a longer one that begins alike. With glow1 mapped
  // to glow0, effect:glow1:radius becomes effect:glow0:radius.
  const found = [...types].find(([type]) => property.startsWith(`effect:${type}:`))
  return found ? property.replace(found[0], found[1]) : property
}

function effectPlace(itemId: string, { id }: EffectEntry): string {
  return `${itemId} ${id}`
}

/**
 * Visits the layers of a scene before those of its compositions, however deep they are nested.
 */
function eachItem({ layers, compositions }: ScriptScene, visit: (item: TimelineItem) => void): void {
  for (const { item } of layers) visit(item)
  for (const { scene } of compositions) eachItem(scene, visit)
}
