/*
 * Checks nodes, skins and scenes against each other and counts the triangles that the default
 * scene draws. The node pass comes first: it yields the parents and instance counts that the scene
 * check and the triangle count build on. It allows a node one parent at most and refuses loops and
 * deep nesting, which is what lets the recursive walk down the children end. The skin pass also
 * needs the finished mesh records, whose primitives stand in the same order as in the description.
 */
import { lookUp } from '@/base/known-entries'
import { throwReaderError } from './bounded-reading'
import { largestAccessorValue } from './gltf-buffers'
import {
  type AccessorRecord,
  FLOAT,
  INSTANCING,
  type MeshRecord,
  type ValidatedModel,
  type ViewRecord,
} from './gltf-records'
import {
  checkModelCount,
  type JsonObject,
  readExtensionEntry,
  readFixedNumbers,
  readObjectField,
  readObjectList,
  readOptionalIndex,
  readRequiredIndex,
} from './json-fields'
import type { ModelLimits } from './model-limits'

type NodeTree = Pick<ValidatedModel, 'nodes' | 'parents' | 'instances'>

export function readNodes(
  description: JsonObject,
  meshCount: number,
  accessors: readonly AccessorRecord[],
  limits: ModelLimits,
): NodeTree {
  const nodes = readObjectList(description, 'nodes', 'nodes')
  checkModelCount(nodes.length, limits.nodes, 'nodes')
  // A missing list counts as empty.
  const skinCount = Array.isArray(description.skins) ? description.skins.length : 0
  const cameraCount = Array.isArray(description.cameras) ? description.cameras.length : 0
  const instances = nodes.map((node) => {
    readOptionalIndex(node.mesh, meshCount, 'A node’s mesh')
    readOptionalIndex(node.skin, skinCount, 'A node’s skin')
    readOptionalIndex(node.camera, cameraCount, 'A node’s camera')
    readFixedNumbers(node.matrix, 16, 'A node matrix')
    readFixedNumbers(node.translation, 3, 'A node translation')
    readFixedNumbers(node.rotation, 4, 'A node rotation')
    readFixedNumbers(node.scale, 3, 'A node scale')
    const { weights } = node
    if (weights !== undefined) {
      if (!Array.isArray(weights)) throwReaderError('malformed', 'Node weights are not a list.')
      // Given its own length, the list passes at any size here.
      readFixedNumbers(weights, weights.length, 'Node weights')
    }
    return countInstances(node, accessors)
  })
  const parents = readParents(nodes)
  checkNodeDepth(parents, limits.nodeDepth)
  return { nodes, parents, instances }
}

/**
 * Gives the factor by which a node's triangles are multiplied: 1 without the extension, otherwise
 * the count its attributes share. A TRANSLATION accessor of count 3 gives 3.
 */
function countInstances(node: JsonObject, accessors: readonly AccessorRecord[]): number {
  const instancing = readExtensionEntry(node, INSTANCING)
  if (!instancing) return 1
  const attributes = readObjectField(instancing, 'attributes', 'Instancing attributes')
  const counts = Object.values(attributes).map(
    (value) => accessors[readRequiredIndex(value, accessors.length, 'An instancing attribute')]!.count,
  )
  // The default applies only when there are no attributes; a count of 0 stays 0, and the node then
  // draws nothing.
  const [count = 1] = counts
  return counts.every((other) => other === count)
    ? count
    : throwReaderError('malformed', 'Instancing attributes have different counts.')
}

function readParents(nodes: readonly JsonObject[]): number[] {
  const parents = nodes.map(() => -1)
  nodes.forEach(({ children }, index) => {
    if (children === undefined) return
    if (!Array.isArray(children)) throwReaderError('malformed', 'Node children are not a list.')
    for (const value of children) {
      const child = readRequiredIndex(value, nodes.length, 'A node child')
      // A child listed twice under the same parent is refused as well, since its entry is set by
      // then. The second test catches a node listing itself, whose entry may still be −1.
      if (parents[child] !== -1 || child === index) {
        throwReaderError('malformed', 'A node has more than one parent.')
      }
      parents[child] = index
    }
  })
  return parents
}

function checkNodeDepth(parents: readonly number[], most: number): void {
  // The seed stands for the place above the roots, so that a root comes out at depth 0.
  const depths = new Map<number, number>([[-1, -1]])
  const refuseDepth = () => throwReaderError('too_deep', `The model nests nodes deeper than ${most}.`)
  for (const start of parents.keys()) {
    // The nodes passed on the way up from this start to the first one of known depth. Depths are
    // kept between starts, so no stretch is climbed twice.
    const climb = new Set<number>()
    let node = start
    while (!depths.has(node)) {
      if (climb.has(node)) throwReaderError('malformed', 'The model’s nodes form a loop.')
      climb.add(node)
      // Stops a long climb before it reaches the top: most + 2 nodes in a row already exceed the
      // depth. A loop longer than most + 1 nodes is therefore reported as too deep, not as a loop.
      if (climb.size > most + 1) refuseDepth()
      node = parents[node]!
    }
    let depth = lookUp(depths, node)
    // Sets keep insertion order, so reversing goes from the top down. Climbing from 2 through 1 to
    // the root 0 gives them the depths 2, 1 and 0.
    for (const met of [...climb].reverse()) {
      depth++
      depths.set(met, depth)
    }
    // Still needed after the check in the climb: a short climb may end under a node that is
    // already deep.
    if (depth > most) refuseDepth()
  }
}

/**
 * Returns the joints of all skins as one set of node indices. The nodes must have passed
 * readNodes, because their skin and mesh indices are used unchecked.
 */
export function readSkins(
  description: JsonObject,
  {
    nodes,
    meshes,
    accessors,
    views,
    limits,
  }: {
    nodes: readonly JsonObject[]
    meshes: readonly MeshRecord[]
    accessors: readonly AccessorRecord[]
    views: readonly ViewRecord[]
    limits: ModelLimits
  },
): ReadonlySet<number> {
  const skins = readObjectList(description, 'skins', 'skins')
  checkModelCount(skins.length, limits.skins, 'skins')
  const met = new Set<number>()
  const jointCounts = skins.map((skin) => {
    const { joints } = skin
    if (!Array.isArray(joints) || joints.length === 0) {
      throwReaderError('malformed', 'A skin has no joints.')
    }
    const most = limits.jointsPerSkin
    if (joints.length > most) throwReaderError('too_many', `A skin has more than ${most} joints.`)
    for (const joint of joints) met.add(readRequiredIndex(joint, nodes.length, 'A joint'))
    readOptionalIndex(skin.skeleton, nodes.length, 'A skin’s skeleton')
    checkBindMatrices(skin, joints.length, accessors)
    return joints.length
  })
  // The raw primitives, needed for their JOINTS_ attributes, which the mesh records do not keep.
  const primitives = readObjectList(description, 'meshes', 'meshes').map((mesh) =>
    readObjectList(mesh, 'primitives', 'Mesh primitives'),
  )
  for (const { skin, mesh } of nodes) {
    if (typeof skin !== 'number' || typeof mesh !== 'number') continue
    primitives[mesh]!.forEach((primitive, index) => {
      // The joint numbers of a Draco primitive are inside its stream, so there is no accessor data
      // to search.
      if (meshes[mesh]!.primitives[index]!.draco) return
      checkBoundJoints(primitive, jointCounts[skin]!, accessors, views)
    })
  }
  return met
}

function checkBindMatrices(skin: JsonObject, joints: number, accessors: readonly AccessorRecord[]): void {
  const index = readOptionalIndex(skin.inverseBindMatrices, accessors.length, 'Bind matrices')
  if (index === undefined) return
  const { type, componentType, count } = accessors[index]!
  if (type !== 'MAT4' || componentType !== FLOAT) {
    throwReaderError('malformed', 'Bind matrices are not 4×4 numbers.')
  }
  // Spare matrices are accepted; only too few would leave a joint without one.
  if (count < joints) throwReaderError('out_of_range', 'A skin has fewer bind matrices than joints.')
}

function checkBoundJoints(
  primitive: JsonObject,
  joints: number,
  accessors: readonly AccessorRecord[],
  views: readonly ViewRecord[],
): void {
  const attributes = readObjectField(primitive, 'attributes', 'Primitive attributes')
  for (const [name, accessor] of Object.entries(attributes)) {
    if (!name.startsWith('JOINTS_')) continue
    // Joint numbers index the skin's own list, not the nodes: with 4 joints the largest allowed is
    // 3.
    if (largestAccessorValue(accessors[accessor as number]!, views) >= joints) {
      throwReaderError('out_of_range', 'A vertex is bound to a joint that does not exist.')
    }
  }
}

export function readDefaultScene(description: JsonObject, parents: readonly number[]): number {
  const scenes = readObjectList(description, 'scenes', 'scenes')
  // Goes through all scenes, not just the default one, so an invalid scene is refused even if it
  // is never shown.
  for (const { nodes = [] } of scenes) {
    if (!Array.isArray(nodes)) throwReaderError('malformed', 'Scene nodes are not a list.')
    for (const value of nodes) {
      const node = readRequiredIndex(value, parents.length, 'A scene node')
      if (parents[node] !== -1) {
        throwReaderError('malformed', 'A scene lists a node that has a parent.')
      }
    }
  }
  if (scenes.length === 0) return -1
  // Without a stated default the first scene is taken.
  return readOptionalIndex(description.scene, scenes.length, 'The default scene') ?? 0
}

/** The nodes that the default scene lists; all that stand by themselves in a file without scenes. */
export function sceneRoots({
  doc,
  scene,
  parents,
}: Pick<ValidatedModel, 'doc' | 'scene' | 'parents'>): readonly number[] {
  // A scene of −1 means there are no scenes, so the nodes without a parent serve as roots.
  if (scene < 0) return [...parents.keys()].filter((node) => parents[node] === -1)
  return (doc.scenes as readonly { nodes?: number[] }[])[scene]!.nodes ?? []
}

/**
 * The cast relies on readParents having checked that children is a list of valid indices.
 */
export function childNodesOf(node: JsonObject): readonly number[] {
  return (node.children as number[] | undefined) ?? []
}

export function countDrawnTriangles(
  doc: JsonObject,
  {
    scene,
    parents,
    nodes,
    meshes,
    instances,
    limits,
  }: Pick<ValidatedModel, 'scene' | 'parents' | 'nodes' | 'meshes' | 'instances'> & { limits: ModelLimits },
): number {
  const most = limits.triangles
  let triangles = 0
  // Walks a node and everything below it. The recursion goes no deeper than the limit that
  // checkNodeDepth enforces.
  const count = (index: number) => {
    const { mesh } = nodes[index]!
    if (typeof mesh === 'number') {
      const drawn = meshes[mesh]!.primitives.reduce((sum, primitive) => sum + primitive.triangles, 0)
      // A mesh of 12 triangles on a node with 3 instances adds 36. The total is compared after
      // each node, so the walk ends as soon as it is exceeded.
      triangles += drawn * instances[index]!
      if (triangles > most) throwReaderError('too_large', `The model draws more than ${most} triangles.`)
    }
    childNodesOf(nodes[index]!).forEach(count)
  }
  sceneRoots({ doc, scene, parents }).forEach(count)
  return triangles
}
