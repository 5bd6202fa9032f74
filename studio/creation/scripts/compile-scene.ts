/*
 * Turns a checked plan into a scene of layers, compositions, keyframes and expressions.
 * `compileScenePlan` runs the stages that concern the whole script, such as structure, shaders,
 * effects and drawings, then hands over to `compileScene`, which calls itself for precomps. A
 * stage that finds issues ends the work, so later stages can rely on what earlier ones checked.
 * Ids and the places of nodes and calls in the script's own plan travel in `SceneContext`, shared
 * by the nested calls.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import { lookUp } from '@/base/known-entries'
import { isGroupController, isIn3D } from '@/document/core/item-rules'
import { withScriptEffects } from '@/effects/param-checks'
import type { SceneExpression, SceneLayer, ScriptScene } from '@/executor/records'
import type { SvgDocument } from '@/storage/intake/svg-document'
import type { PlanIssue } from '../records'
import type { PlanCall } from './call-schema'
import type { CompileContext } from './compile-context'
import { checkNodeEffects, resolveEffectPropertyRefs } from './node-effects'
import type { PlanNode, ScenePlan } from './plan-schema'
import { checkPlanStructure } from './plan-structure'
import { runAnimationCalls } from './run-animation-calls'
import { ambientCalls, joinBeats } from './scene-beats'
import { buildScriptItems } from './scene-items'
import { scriptLayout } from './scene-layout'
import { compileScriptPrecomps, compositionSize, splitPrecomps } from './scene-precomps'
import { checkPrecompEnds, sceneEndFrame, scriptTiming } from './scene-timing'
import { checkScriptAssets, checkVideoLengths } from './script-assets'
import { bindShaderInputs, declareScriptShaders } from './script-shaders'
import { readDrawings, sizeOfDrawing } from './svg-nodes'

type Failure = { ok: false; issues: PlanIssue[] }

export type CompiledPlan = { ok: true; scene: ScriptScene } | Failure

/** Names that mean something else where items are looked up. */
const RESERVED_IDS = new Set(['main', '_recipe'])
const DEFAULT_SIDE = 100

/** A scene out of a plan; the first stage with issues ends it. Nothing of the project changes. */
export function compileScenePlan(plan: ScenePlan, context: CompileContext): CompiledPlan {
  // Comes first, since the stages below look nodes up by id and follow their references.
  const structure = checkPlanStructure(plan)
  if (structure.length > 0) return { ok: false, issues: structure }
  const shaders = declareScriptShaders(plan, context)
  if (shaders.issues.length > 0) return { ok: false, issues: shaders.issues }
  const nodeIds = new Set(plan.nodes.map(({ id }) => id))
  // The checks of effects and the compilation both run inside this callback, as they may meet
  // effects that the script itself declares.
  return withScriptEffects(shaders.effects, nodeIds, () => {
    const effects = shaders.plan.nodes.flatMap(checkNodeEffects)
    if (effects.length > 0) return { ok: false, issues: effects }
    const keyed = resolveEffectPropertyRefs(shaders.plan)
    if (keyed.issues.length > 0) return { ok: false, issues: keyed.issues }
    const { nodes, animations } = keyed.plan
    const { drawings, leftOut, issues } = readDrawings(nodes)
    if (issues.length > 0) return { ok: false, issues }
    // The spread comes first so that the fields after it win: `durationFrames` becomes the real
    // end of the scene. With a project of 150 frames and a text from frame 360 to 510, it is 510.
    const compiled = compileScene(keyed.plan, {
      ...context,
      durationFrames: sceneEndFrame(splitPrecomps(keyed.plan).outer, context),
      ...withUniqueIds(context),
      drawings,
      nodePlaces: new Map(nodes.map(({ id }, at) => [id, at])),
      callPlaces: new Map(animations.map((call, at) => [call, at])),
    })
    if (!compiled.ok) return compiled
    const { scene } = compiled
    // Needs the finished scene, so it follows the compilation.
    bindShaderInputs(scene, shaders.effects)
    return {
      ok: true,
      scene: {
        ...scene,
        ...(shaders.definitions.length > 0 && { shaders: shaders.definitions }),
        ...(leftOut.length > 0 && { leftOut }),
      },
    }
  })
}

/** The open timeline's part, or that of one precomp. */
function compileScene(whole: ScenePlan, context: SceneContext): CompiledPlan {
  const { canvas } = context
  // Nodes get their sizes before the split, so that layout and inner scenes find them filled in.
  // `sized` may copy a node, which is why places are kept by node id but calls by the object
  // itself.
  const { outer, parts } = splitPrecomps({ ...whole, nodes: whole.nodes.map((node) => sized(node, context)) })
  const ambient = ambientCalls(whole)
  // Ambient calls go at the end, which leaves the indices of the scene's own calls as they were.
  const plan = { ...outer, animations: [...outer.animations, ...ambient.calls] }
  const refuse = (issues: readonly PlanIssue[]): Failure => ({
    ok: false,
    issues: issues.map((issue) => inWholePlan(issue, plan, context)),
  })
  if (ambient.issues.length > 0) return refuse(ambient.issues)

  const { assets, issues: assetIssues } = checkScriptAssets(plan, context.assetOf)
  if (assetIssues.length > 0) return refuse(assetIssues)
  const { boxes, lines } = scriptLayout(plan, assets, context)
  const timings = scriptTiming(plan, context)
  const lengthIssues = [
    ...checkVideoLengths(plan, timings, assets, canvas.fps),
    ...checkPrecompEnds(plan, timings, context),
  ]
  if (lengthIssues.length > 0) return refuse(lengthIssues)
  // Inner scenes are compiled before the layers out here, because `buildScriptItems` needs their
  // compositions. What `innerContext` sets wins over the surrounding context.
  const precomps = compileScriptPrecomps(parts, timings, context, (inner, innerContext) =>
    compileScene(inner, { ...context, ...innerContext }),
  )
  const { compositions } = precomps
  // Not passed through `refuse`: issues of an inner scene were already given their whole-plan
  // pointers there, and a second mapping would look them up in the wrong lists.
  if (precomps.issues.length > 0) return { ok: false, issues: precomps.issues }

  // Without a prototype, a node may have any name.
  const itemIds: Record<string, string> = Object.create(null)
  // Remembers the id per node. Asking the context twice would find the name already given and
  // could answer with a new id, parting a layer from its references.
  const itemIdFor = (node: string) => {
    itemIds[node] ??= context.itemIdFor(node)
    return itemIds[node]
  }
  const layers = buildScriptItems(
    plan,
    { boxes, lines, timings, assets, compositions, drawings: context.drawings },
    context,
    itemIdFor,
  )
  const nodeById = new Map(plan.nodes.map((node) => [node.id, node]))
  // A node of this scene wins over a layer of the project with the same name. The edits below ask
  // the context directly, as they are about layers that were there before.
  const layerIdOf = (name: string) => itemIds[name] ?? context.layerIdOf(name)
  const scene = { canvas, layers, compositions, boxes, nodeById, newItemId: itemIdFor, layerIdOf }
  const { issues: callIssues, ...motion } = runAnimationCalls(plan.animations, scene)
  if (callIssues.length > 0) return refuse(callIssues)
  // Has to follow the animation calls, since one such as `turntable` can bring a group into 3D.
  turnGroupsWhole(layers)
  const { expressions, issues } = collectScriptExpressions(plan, itemIds, layerIdOf)
  const beats = joinBeats(plan, { layers, compositions }, canvas.fps)
  if (issues.length + beats.issues.length > 0) return refuse([...issues, ...beats.issues])
  return {
    ok: true,
    scene: {
      layers,
      itemIds,
      compositions,
      ...motion,
      expressions,
      transitions: beats.transitions,
      edits: plan.edits.map(({ id, set }) => ({ itemId: context.layerIdOf(id), set })),
      controls: plan.controls,
      ...(plan.scene3d && { scene3d: withoutGaps(plan.scene3d) }),
    },
  }
}

/** A group in 3D takes its flat layers along as one picture; by themselves they would stay on the canvas. */
function turnGroupsWhole(layers: readonly SceneLayer[]): void {
  // First marks the ancestors of layers in 3D, then flattens the 3D groups that are not among
  // them. A turned group around a plain rectangle becomes one picture; with the rectangle at z 50
  // it stays open, so the depth survives.
  const parentOf = new Map(layers.map(({ node, parent }) => [node, parent]))
  const holders = new Set<string>()
  for (const { item, parent } of layers) {
    if (!isIn3D(item)) continue
    // Stops at a holder that is already known, as its own ancestors were marked with it.
    for (let node = parent; node && !holders.has(node); node = parentOf.get(node)) holders.add(node)
  }
  for (const layer of layers) {
    const { item, node } = layer
    if (!isGroupController(item) || !item.threeD || holders.has(node)) continue
    // Puts a copy in place of the item, so a reference to the item taken earlier no longer reaches
    // this layer.
    layer.item = { ...item, groupStyle: { ...item.groupStyle, compositeAsOne: true } } as typeof item
  }
}

interface SceneContext extends CompileContext {
  itemIdFor(node: string): string
  drawings: ReadonlyMap<string, SvgDocument>
  /** Where the script's own plan has them. */
  nodePlaces: ReadonlyMap<string, number>
  callPlaces: ReadonlyMap<PlanCall, number>
}

/**
 * Moves a pointer from this part's lists to the script's plan: if the first node of a precomp is
 * the fifth of the script, `/nodes/0/width` becomes `/nodes/4/width`. Pointers of another shape
 * pass unchanged, and an entry without a known place keeps its index.
 */
function inWholePlan(
  issue: PlanIssue,
  { nodes, animations }: ScenePlan,
  { nodePlaces, callPlaces }: SceneContext,
): PlanIssue {
  const [, list, index, rest = ''] = /^\/(nodes|animations)\/(\d+)(.*)$/.exec(issue.pointer) ?? []
  if (index === undefined) return issue
  const at = Number(index)
  const place = list === 'nodes' ? nodePlaces.get(nodes[at]!.id) : callPlaces.get(animations[at]!)
  return { ...issue, pointer: `/${list}/${place ?? at}${rest}` }
}

/** A layer keeps the id of its last run, else takes the node's name where that is free. */
function withUniqueIds({ existingIds, takenIds, newId }: CompileContext): Pick<SceneContext, 'itemIdFor'> {
  // Spans the whole script, inner scenes included, so two nodes in different compositions do not
  // both take a free name.
  const given = new Set<string>()
  return {
    itemIdFor(node) {
      // The own-property check keeps a node called `constructor` from finding something inherited.
      const kept = Object.hasOwn(existingIds, node) ? existingIds[node] : undefined
      const isFree = !RESERVED_IDS.has(node) && !takenIds.has(node) && !given.has(node)
      const id = kept ?? (isFree ? node : newId())
      given.add(id)
      return id
    },
  }
}

/** The sizes of what has none of its own, and pictures that are to fill the canvas. */
function sized(node: PlanNode, context: SceneContext): PlanNode {
  // The order of the spreads decides: a precomp's own size wins over the computed one, while for a
  // drawing the computed size wins.
  if (node.kind === 'precomp') return { ...compositionSize(node, context), ...node }
  if (node.kind === 'svg') return { ...node, ...sizeOfDrawing(node, lookUp(context.drawings, node.id)) }
  if (node.kind !== 'shape' && node.kind !== 'primitive') return node
  // One missing side copies the other, so a width of 300 alone gives a 300 by 300 shape; with
  // neither it is 100 by 100.
  const side = node.width ?? node.height ?? DEFAULT_SIDE
  return { ...node, width: node.width ?? side, height: node.height ?? side }
}

/** The expressions of a scene, with its nodes under the ids of their layers. */
function collectScriptExpressions(
  { animations }: Pick<ScenePlan, 'animations'>,
  itemIds: Readonly<Record<string, string>>,
  layerIdOf: (name: string) => string,
): { expressions: SceneExpression[]; issues: PlanIssue[] } {
  const expressions: SceneExpression[] = []
  const issues: PlanIssue[] = []
  const driven = new Set<string>()
  // Indices count all calls, not just expressions, because `inWholePlan` later looks the pointer
  // up in the same list.
  for (const [at, call] of animations.entries()) {
    if (call.recipe !== 'expression') continue
    const { node, property, source, enabled = true } = call
    const pointer = `/animations/${at}`
    // Filled while the layers were built, so a missing entry means that the node made none.
    const itemId = itemIds[node]
    if (driven.has(`${node} ${property}`)) {
      const message = `“${node}” has two expressions on ${property}; a property takes one.`
      issues.push({ pointer, message })
    } else if (itemId === undefined) {
      const message = `“${node}” draws no layer for an expression to drive.`
      issues.push({ pointer: `${pointer}/node`, message })
    } else {
      expressions.push({ itemId, property, source: rewriteExpressionReferences(source, layerIdOf), enabled })
    }
    // Noted even after a refusal, so a second expression on the same property is reported as a
    // double.
    driven.add(`${node} ${property}`)
  }
  return { expressions, issues }
}
