/*
 * Cuts a plan apart at its outermost precomps and compiles each one as a composition with its own
 * size, length and safe area. `splitPrecomps` comes first: its outer plan keeps the precomp nodes
 * themselves, and its parts go to `compileScriptPrecomps`. A precomp inside another stays among
 * the nodes of the outer one's part, so it is left to the compile function that the caller passes
 * in.
 */
import { lookUp } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import type { SceneComposition } from '@/executor/records'
import type { PlanIssue } from '../records'
import type { CompileContext } from './compile-context'
import type { CompiledPlan } from './compile-scene'
import { containersOf } from './plan-references'
import type { NodeOf, PlanNode, ScenePlan } from './plan-schema'
import type { NodeTiming } from './scene-timing'

type Precomp = NodeOf<'precomp'>

interface PrecompPart {
  precomp: Precomp
  plan: ScenePlan
}

/** The plan of the open timeline, and one for each of its precomps with all that lies in it. */
export function splitPrecomps(plan: ScenePlan): { outer: ScenePlan; parts: PrecompPart[] } {
  const outermost = outermostPrecomps(plan.nodes)
  const ownerOf = (id: string) => outermost.get(id)
  // Sequences, shaders, edits and controls stay with the outer plan, which is why the inner plans
  // have empty lists for them.
  const outer = {
    ...plan,
    nodes: plan.nodes.filter(({ id }) => !ownerOf(id)),
    animations: plan.animations.filter(({ node }) => !ownerOf(node)),
  }
  const parts = outer.nodes.flatMap((precomp): PrecompPart[] => {
    if (precomp.kind !== 'precomp') return []
    const { id, cameras, lights, composition, role } = precomp
    const held = plan.nodes.filter((node) => ownerOf(node.id) === id)
    // A role on the precomp replaces the roles of the nodes directly and indirectly inside it.
    const inner: ScenePlan = {
      nodes: role ? held.map((node) => ({ ...node, role })) : held,
      animations: plan.animations.filter(({ node }) => ownerOf(node) === id),
      cameras,
      lights,
      scene3d: composition.scene3d,
      sequences: [],
      shaders: [],
      edits: [],
      controls: [],
    }
    return [{ precomp, plan: inner }]
  })
  return { outer, parts }
}

/** Compiles each precomp as a scene of its own. */
export function compileScriptPrecomps(
  parts: readonly PrecompPart[],
  timings: ReadonlyMap<string, NodeTiming>,
  context: CompileContext,
  compile: (plan: ScenePlan, context: CompileContext) => CompiledPlan,
): { compositions: SceneComposition[]; issues: PlanIssue[] } {
  const compositions: SceneComposition[] = []
  for (const { precomp, plan } of parts) {
    const { id, name = 'Precomp', composition } = precomp
    const { width, height } = compositionSize(precomp, context)
    const { fps } = context.canvas
    // The composition may run longer than its layer, as beats with a transition do; without a
    // duration of its own it takes the layer's.
    const durationInFrames =
      composition.duration === undefined
        ? lookUp(timings, id).durationInFrames
        : lengthInFrames(composition.duration, fps)
    const compiled = compile(plan, {
      ...context,
      canvas: { ...context.canvas, width, height },
      safe: scaledSafeArea(context, width, height),
      durationFrames: durationInFrames,
      precompName: precomp.name ?? id,
    })
    // Stops at the first precomp that fails and returns the compositions finished so far, so a
    // caller has to look at `issues` before using them.
    if (!compiled.ok) return { compositions, issues: compiled.issues }
    // An id that the precomp had before is used again, so what refers to the composition still
    // finds it.
    compositions.push({
      node: id,
      compositionId: context.existingCompositionIds.get(id) ?? context.newId(),
      name,
      width,
      height,
      fps,
      durationInFrames,
      scene: compiled.scene,
      backgroundColor: composition.background ?? 'transparent',
    })
  }
  return { compositions, issues: [] }
}

/**
 * A size in `composition` is taken as it is. Otherwise the layer's size is rounded, with 1 as the
 * least: 0.4 gives 1.
 */
export function compositionSize(
  { composition, width, height }: Precomp,
  { canvas }: Pick<CompileContext, 'canvas'>,
): { width: number; height: number } {
  return {
    width: composition.width ?? Math.max(1, Math.round(width ?? canvas.width)),
    height: composition.height ?? Math.max(1, Math.round(height ?? canvas.height)),
  }
}

/**
 * Keeps the margins in proportion: 96 px on a canvas 1920 wide become 48 px in a precomp 960 wide.
 */
function scaledSafeArea({ canvas, safe }: CompileContext, width: number, height: number) {
  const [across, down] = [width / canvas.width, height / canvas.height]
  return {
    left: safe.left * across,
    top: safe.top * down,
    width: safe.width * across,
    height: safe.height * down,
  }
}

/** By node, the precomp nearest to the top level; what a precomp's own cameras are called counts, too. */
function outermostPrecomps(nodes: readonly PlanNode[]): Map<string, string> {
  const containers = containersOf(nodes)
  const found = new Map<string, string>()
  const outermostAround = (id: string): string | undefined => {
    let owner: string | undefined
    // Walks outwards to the top and keeps the last precomp it meets; groups on the way are passed
    // through.
    for (let around = containers.get(id); around; around = containers.get(around.id)) {
      if (around.kind === 'precomp') owner = around.id
    }
    return owner
  }
  for (const node of nodes) {
    const owner = outermostAround(node.id)
    if (owner) found.set(node.id, owner)
    if (node.kind !== 'precomp') continue
    // An outermost precomp has no owner and stays in the outer plan, but its cameras and lights
    // belong to it. Without these entries their animations would stay outside as well.
    for (const { id } of [...node.cameras, ...node.lights]) found.set(id, owner ?? node.id)
  }
  return found
}
