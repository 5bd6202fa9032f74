/*
 * Finds mistakes in a parsed plan that the schema cannot see, because they lie between nodes:
 * doubled or unknown names, loops, references across precomps and calls on the wrong kind of node.
 * checkPlanStructure runs its checks in a fixed order and returns the issues of the first one that
 * finds some. Later checks build on that: they look names up without asking whether they exist.
 * Each issue carries a pointer to the place in the plan and a message for the script's writer.
 */
import { lookUp } from '@/base/known-entries'
import type { PlanIssue } from '../records'
import type { PlanCall } from './call-schema'
import { childrenOf, containersOf, precompOwners, targetOf } from './plan-references'
import type { PlanNode, ScenePlan } from './plan-schema'

/**
 * Calls can name cameras and lights too, though these are not nodes of the plan.
 */
type NodeKind = PlanNode['kind'] | 'camera' | 'light'

/** Calls that only some kinds of nodes can take, and the words for these. */
const CALL_KINDS: { [Recipe in PlanCall['recipe']]?: [kinds: readonly NodeKind[], words: string] } = {
  typewriter: [['text'], 'types the words of a text'],
  count: [['text'], 'counts the number of a counter()'],
  text: [['text'], 'changes the words of a text'],
  fontAxis: [['text'], 'moves a font axis of a text'],
  drawOn: [['shape'], 'draws the outline of a shape'],
  cameraFlight: [['camera'], 'moves a camera'],
  orbit: [['camera'], 'moves a camera'],
  rackFocus: [['camera'], 'focuses a camera'],
  dollyZoom: [['camera'], 'moves a camera'],
}
/**
 * Lights take these as well. Other recipes that CALL_KINDS does not list are refused for both.
 */
const ALSO_FOR_CAMERAS: readonly PlanCall['recipe'][] = ['keyframes', 'expression', 'behaviour', 'color']

/** What is wrong with the names in a plan. Each step needs the ones before it, so the first with issues ends it. */
export function checkPlanStructure(plan: ScenePlan): PlanIssue[] {
  // Maps by id need unique names, because a doubled one would silently replace the first. The
  // search for loops needs every child to exist, and the last check needs every call to name
  // something known.
  for (const check of [checkNames, checkReferences, checkContainment, checkPrecomps, checkPlacement]) {
    const issues = check(plan)
    if (issues.length > 0) return issues
  }
  return []
}

/**
 * Nodes, cameras and lights share one set of names, including those inside precomps. The first
 * holder of a name stays unreported: with two nodes called a, the issue points at /nodes/1/id.
 */
function checkNames({ nodes, cameras, lights }: ScenePlan): PlanIssue[] {
  const named = [
    ...nodes.map(({ id }, at) => ({ id, pointer: `/nodes/${at}/id` })),
    ...cameras.map(({ id }, at) => ({ id, pointer: `/cameras/${at}/id` })),
    ...lights.map(({ id }, at) => ({ id, pointer: `/lights/${at}/id` })),
    ...nodes.flatMap((node, at) =>
      node.kind !== 'precomp'
        ? []
        : [
            ...node.cameras.map(({ id }, inner) => ({ id, pointer: `/nodes/${at}/cameras/${inner}/id` })),
            ...node.lights.map(({ id }, inner) => ({ id, pointer: `/nodes/${at}/lights/${inner}/id` })),
          ],
    ),
  ]
  const taken = new Set<string>()
  return named.flatMap(({ id, pointer }) => {
    // Must be read before the name is added, or every name would count as taken.
    const isTaken = taken.has(id)
    taken.add(id)
    return isTaken ? [{ pointer, message: `Two nodes are called “${id}”.` }] : []
  })
}

/**
 * Checks children, mattes and calls. The nodes of over and the beats of sequences are left to the
 * later checks, which have to allow for unknown names there.
 */
function checkReferences(plan: ScenePlan): PlanIssue[] {
  const { nodes, animations } = plan
  const issues: PlanIssue[] = []
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  const containers = new Map<string, string>()
  const unknown = (pointer: string, id: string) =>
    issues.push({ pointer, message: `No node is called “${id}”.` })
  // The first container to list a child keeps it, and later ones get the issue. If g holds a, and
  // h then lists a and b, a is already inside g and b is unknown. A child listed twice in one
  // group is caught the same way.
  for (const [at, node] of nodes.entries()) {
    for (const [inner, child] of childrenOf(node).entries()) {
      const pointer = `/nodes/${at}/children/${inner}`
      const first = containers.get(child)
      if (!nodeById.has(child)) unknown(pointer, child)
      else if (first !== undefined)
        issues.push({ pointer, message: `“${child}” is already inside “${first}”.` })
      else containers.set(child, node.id)
    }
  }
  // A second pass, because matteRefusal walks up the containers and a container may come later in
  // the list than its child.
  for (const [at, { id, matte }] of nodes.entries()) {
    if (!matte) continue
    const pointer = `/nodes/${at}/matte/node`
    const source = nodeById.get(matte.node)
    const refusal = source && matteRefusal(id, source, containers)
    if (!source) unknown(pointer, matte.node)
    else if (refusal) issues.push({ pointer, message: refusal })
  }
  // These keys also cover cameras and lights, at the top level and in precomps, so calls can name
  // them. Children and mattes were looked up among the nodes alone.
  const known = new Set(precompOwners(plan).keys())
  for (const [at, call] of animations.entries()) {
    if (!known.has(call.node)) unknown(`/animations/${at}/node`, call.node)
    const other = targetOf(call)
    if (other && !known.has(other.id)) unknown(`/animations/${at}/${other.field}`, other.id)
  }
  return issues
}

/**
 * Gives the reason why a node cannot use this matte, or undefined if it can.
 */
function matteRefusal(
  id: string,
  matte: PlanNode,
  containers: ReadonlyMap<string, string>,
): string | undefined {
  if (matte.id === id) return 'A node cannot be its own matte.'
  const seen = new Set<string>()
  // Walks from the node up through its containers. Loops are not ruled out until checkContainment
  // has run, so seen is what ends the walk in a plan where a holds b and b holds a.
  for (let around = containers.get(id); around && !seen.has(around); around = containers.get(around)) {
    if (around === matte.id)
      return `“${matte.id}” draws “${id}” as one of its layers, so it cannot be its matte.`
    seen.add(around)
  }
  if (matte.kind === 'group' && !matte.fill && !matte.stroke && !matte.asOne) {
    return `“${matte.id}” is a group without a fill, which draws no picture to matte with; set asOne or use one of its nodes.`
  }
  return matte.kind === 'model' || matte.kind === 'primitive'
    ? `“${matte.id}” is a 3D ${matte.kind}, which cannot be a matte; put it in a precomp and use that.`
    : undefined
}

/**
 * Walks down from every node, depth first. A node is open while its children are being walked, so
 * meeting an open one again means a loop: with a holding b, b holding c and c holding a, the walk
 * comes back to a and names it. Finished nodes are not walked twice.
 */
function checkContainment({ nodes }: ScenePlan): PlanIssue[] {
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  const states = new Map<string, 'open' | 'done'>()
  const findLoop = (id: string): string | undefined => {
    // This test has to come first, since the next line would pass an open node off as finished.
    if (states.get(id) === 'open') return id
    if (states.has(id)) return undefined
    states.set(id, 'open')
    for (const child of childrenOf(lookUp(nodeById, id))) {
      const loop = findLoop(child)
      if (loop !== undefined) return loop
    }
    states.set(id, 'done')
    return undefined
  }
  for (const { id } of nodes) {
    const loop = findLoop(id)
    // One loop is enough for an answer; states is left half filled here and must not be used
    // further.
    if (loop !== undefined) return [{ pointer: '/nodes', message: `“${loop}” contains itself.` }]
  }
  return []
}

/**
 * Keeps references inside one precomp and sequences on the timeline. An owner of empty text means
 * the top level, so two nodes there count as being in the same place.
 */
function checkPrecomps(plan: ScenePlan): PlanIssue[] {
  const { nodes, animations, sequences } = plan
  const issues: PlanIssue[] = []
  const owners = precompOwners(plan)
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  const compare = (id: string, other: string | undefined, pointer: string) => {
    // A matte or over is often missing, and the node of an over may still be unknown; checkRegions
    // reports that one later.
    if (other === undefined || !owners.has(other) || owners.get(id) === owners.get(other)) return
    const message = `“${id}” and “${other}” are in different precomps; a reference stays inside one.`
    issues.push({ pointer, message })
  }
  // Without a precomp every owner is the top level, so nothing could differ.
  if (nodes.some(({ kind }) => kind === 'precomp')) {
    for (const [at, { id, matte, over }] of nodes.entries()) {
      compare(id, matte?.node, `/nodes/${at}/matte/node`)
      compare(id, over?.node, `/nodes/${at}/over/node`)
    }
    for (const [at, call] of animations.entries()) {
      const other = targetOf(call)
      // A click may aim at a node inside another precomp; other calls with a second node may not.
      if (other && call.recipe !== 'click') compare(call.node, other.id, `/animations/${at}/${other.field}`)
    }
  }
  // Shared by all sequences, so a beat is also found when another sequence has played it.
  const played = new Set<string>()
  for (const [at, { beats, transitions }] of sequences.entries()) {
    // Three beats need two transitions, where null stands for a cut. A sequence with the wrong
    // count is skipped whole, so its beats are neither checked nor counted as played.
    if (transitions.length !== beats.length - 1) {
      const message = 'A sequence has one transition (or cut) between each two beats.'
      issues.push({ pointer: `/sequences/${at}`, message })
      continue
    }
    for (const [index, id] of beats.entries()) {
      const pointer = `/sequences/${at}/beats/${index}`
      // Also catches a beat that no node is called, as the lookup then gives undefined.
      if (nodeById.get(id)?.kind !== 'precomp')
        issues.push({ pointer, message: `beat “${id}” is not a precomp.` })
      else if (owners.get(id) !== '') {
        issues.push({
          pointer,
          message: `beat “${id}” is inside another precomp; beats play on the timeline.`,
        })
      } else if (played.has(id)) issues.push({ pointer, message: `beat “${id}” is in two sequences.` })
      played.add(id)
    }
  }
  return issues
}

/**
 * None of these three relies on another, so their issues are returned together.
 */
function checkPlacement(plan: ScenePlan): PlanIssue[] {
  return [...checkRegions(plan), ...checkCallKinds(plan), ...checkAbsoluteGroups(plan)]
}

function checkRegions({ nodes, animations }: ScenePlan): PlanIssue[] {
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  const containers = containersOf(nodes)
  // Asks for unknown names itself, because no earlier check has looked up the node of an over.
  const regionRefusal = (id: string) => {
    const kind = nodeById.get(id)?.kind
    if (kind === undefined) return `No node is called “${id}”.`
    if (kind === 'image' || kind === 'video') return undefined
    return `“${id}” is a ${kind}; a region is a part of an image or a video.`
  }
  const ofNodes = nodes.flatMap(({ id, over }, at): PlanIssue[] => {
    if (!over) return []
    const pointer = `/nodes/${at}/over`
    // Being a child of any group or precomp is enough to refuse it.
    if (containers.has(id)) {
      return [{ pointer, message: `“${id}” is inside a container; only top-level nodes go over a region.` }]
    }
    // An image over itself would pass regionRefusal, because an image is a fitting source.
    if (over.node === id) return [{ pointer, message: `“${id}” cannot lie over a region of itself.` }]
    const message = regionRefusal(over.node)
    return message ? [{ pointer: `${pointer}/node`, message }] : []
  })
  const ofCalls = animations.flatMap((call, at): PlanIssue[] => {
    const issues: PlanIssue[] = []
    const check = (field: string, id: string) => {
      const message = regionRefusal(id)
      if (message) issues.push({ pointer: `/animations/${at}/${field}`, message })
    }
    // A rect lies on the call's own node, a targetRect on its target.
    if ('rect' in call && call.rect) check('rect', call.node)
    if ('targetRect' in call && call.targetRect) check('targetRect', call.target)
    return issues
  })
  return [...ofNodes, ...ofCalls]
}

function checkCallKinds(plan: ScenePlan): PlanIssue[] {
  const kinds = kindsOf(plan)
  return plan.animations.flatMap(({ recipe, node }, at): PlanIssue[] => {
    const kind = lookUp(kinds, node)
    // A recipe without an entry leaves both undefined, and the rule for cameras and lights below
    // decides instead.
    const [takes, words] = CALL_KINDS[recipe] ?? []
    const pointer = `/animations/${at}/node`
    if (takes && !takes.includes(kind)) {
      return [{ pointer, message: `anim.${recipe} ${words}; “${node}” is a ${kind}.` }]
    }
    // For example, pop on a camera goes on to the refusal, while keyframes on a camera and pop on
    // a shape stop here as accepted.
    if (takes || ALSO_FOR_CAMERAS.includes(recipe) || (kind !== 'camera' && kind !== 'light')) return []
    return [{ pointer, message: `anim.${recipe} moves a layer with a picture; “${node}” is a ${kind}.` }]
  })
}

/**
 * Includes the cameras and lights inside precomps, so lookUp finds every name that checkReferences
 * let through.
 */
function kindsOf({ nodes, cameras, lights }: ScenePlan): Map<string, NodeKind> {
  const precomps = nodes.filter((node) => node.kind === 'precomp')
  const allCameras = [...cameras, ...precomps.flatMap((node) => node.cameras)]
  const allLights = [...lights, ...precomps.flatMap((node) => node.lights)]
  return new Map<string, NodeKind>([
    ...nodes.map(({ id, kind }) => [id, kind] as const),
    ...allCameras.map(({ id }) => [id, 'camera'] as const),
    ...allLights.map(({ id }) => [id, 'light'] as const),
  ])
}

/**
 * Gives at most one issue for each absolute group: a clash with layout, or else the first child
 * left of or above its corner.
 */
function checkAbsoluteGroups({ nodes }: ScenePlan): PlanIssue[] {
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  return nodes.flatMap((node, at): PlanIssue[] => {
    if (node.kind !== 'group' || !node.absolute) return []
    const { id, layout, width, height } = node
    if (layout) {
      const message = `“${id}” is absolute, which places its children by their top-left; drop layout or absolute.`
      return [{ pointer: `/nodes/${at}/layout`, message }]
    }
    // One given side is enough to skip the test of the children.
    if (width !== undefined || height !== undefined) return []
    // A missing x or y counts as 0, so a child with just x at -10 is reported at -10, 0.
    const outside = node.children
      .map((child) => lookUp(nodeById, child))
      .find(({ x = 0, y = 0 }) => x < 0 || y < 0)
    if (!outside) return []
    const { x = 0, y = 0 } = outside
    const message = `In absolute group “${id}” a child's x/y place its top-left from the group's top-left, so “${outside.id}” at ${x}, ${y} sits outside it. For x/y from where the group stands, as on the canvas, use layout: 'overlay' instead of absolute.`
    return [{ pointer: `/nodes/${at}/absolute`, message }]
  })
}
