/*
 * Estimates, in bytes, what a scene costs on top of its decoded accessors, as a plain sum of
 * independent parts: images, strip conversion, widened attributes, skins, nodes and animation
 * tracks. The description's lists are gathered once and handed to helpers that look indices up
 * without checking them, so the description must have passed validation first. Meshes are paid for
 * through the nodes that use them, so a mesh shared by ten nodes has its per-primitive cost
 * counted ten times. Nothing is modified and no limit is applied here.
 */
import { childNodesOf } from './gltf-nodes'
import { type AccessorRecord, INSTANCING, type MeshRecord } from './gltf-records'
import { type JsonObject, readExtensionEntry, readObjectField, readObjectList } from './json-fields'

interface ModelLists {
  nodes: readonly JsonObject[]
  meshes: readonly JsonObject[]
  materials: readonly JsonObject[]
  skins: readonly JsonObject[]
  records: readonly MeshRecord[]
  accessors: readonly AccessorRecord[]
}

/** Attributes that place instances need no memory of their own. */
const PLACING = ['TRANSLATION', 'ROTATION', 'SCALE']

/** What the engine will take beside the decoded data: copies, objects and their names. */
export function estimateSceneMemory(
  description: JsonObject,
  records: readonly MeshRecord[],
  accessors: readonly AccessorRecord[],
): number {
  const list = (key: string) => readObjectList(description, key, key)
  const lists: ModelLists = {
    nodes: list('nodes'),
    meshes: list('meshes'),
    materials: list('materials'),
    skins: list('skins'),
    records,
    accessors,
  }
  const views = list('bufferViews')
  // Twice the encoded size of the image. An image without a buffer view would make this lookup
  // throw, so images have to be embedded by now.
  const images = list('images').map(
    ({ bufferView }) => 2 * (views[bufferView as number]!.byteLength as number),
  )
  // A skin of 50 joints adds 12,800 bytes here; nodeBytes adds 64 more per joint for each
  // primitive drawn with it.
  const skins = lists.skins.map(({ joints }) => 256 * (joints as unknown[]).length)
  return (
    sum(images) +
    stripBytes(records) +
    wideningBytes(lists) +
    sum(skins) +
    sum(lists.nodes.map((node) => nodeBytes(node, lists))) +
    sum(list('animations').map((animation) => trackBytes(animation, lists)))
  )
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}

/** Strips and fans become plain triangles. */
function stripBytes(records: readonly MeshRecord[]): number {
  // Modes 5 and 6 are strips and fans. Plain triangles (4), lines and points need no conversion.
  const strips = records.flatMap(({ primitives }) => primitives).filter(({ mode }) => mode >= 5)
  // An indexed strip of 10 elements makes 8 triangles: 3 × 8 × 16 = 384 bytes. Without indices its
  // 10 vertices are added: (10 + 24) × 16 = 544. The floor of 0 covers strips of fewer than 2
  // elements.
  return sum(
    strips.map(
      ({ indexed, vertices, elements }) => ((indexed ? 0 : vertices) + 3 * Math.max(0, elements - 2)) * 16,
    ),
  )
}

/** GPU buffers hold small numbers in wider ones, and elements on multiples of 4 bytes. */
function wideningBytes({ meshes, accessors }: ModelLists): number {
  // A set, because primitives often share accessors and a shared one is widened once.
  const used = new Set<unknown>()
  for (const mesh of meshes) {
    for (const primitive of readObjectList(mesh, 'primitives', 'Mesh primitives')) {
      for (const index of Object.values(readObjectField(primitive, 'attributes', ''))) used.add(index)
      if (primitive.indices !== undefined) used.add(primitive.indices)
    }
  }
  const bytes = [...used].map((index) => {
    const { count, components, componentBytes, stride, normalized } = accessors[index as number]!
    const elementBytes = components * componentBytes
    // Interleaved data has a stride other than its element size and adds nothing.
    if (stride !== elementBytes) return 0
    // Small unnormalized components become 4 bytes each: 100 vertices with 4 joint bytes take 100
    // × 4 × 4 = 1,600.
    if (!normalized && componentBytes < 4) return count * components * 4
    // Normalized components keep their width and only the element is padded: 3 bytes become 4, so
    // 100 vertices take 400. Floats fill multiples of 4 already and add 0.
    return components > 1 && elementBytes % 4 !== 0 ? count * Math.ceil(elementBytes / 4) * 4 : 0
  })
  return sum(bytes)
}

function nodeBytes(node: JsonObject, lists: ModelLists): number {
  const own = 4096 + nameCost(node)
  if (typeof node.mesh !== 'number') return own
  const mesh = lists.meshes[node.mesh]!
  // A node without a skin looks up undefined here, which leaves its joint count at 0.
  const skin = lists.skins[node.skin as number]
  const joints = skin ? (skin.joints as unknown[]).length : 0
  const instancing = instancingBytes(node, lists.accessors)
  const primitives = readObjectList(mesh, 'primitives', 'Mesh primitives').map(
    (primitive) =>
      5120 +
      2 * (nameCost(mesh) + nameCost(primitive)) +
      nameCost(lists.materials[primitive.material as number]) +
      64 * joints +
      instancing,
  )
  return own + sum(primitives)
}

function instancingBytes(node: JsonObject, accessors: readonly AccessorRecord[]): number {
  const instancing = readExtensionEntry(node, INSTANCING)
  if (!instancing) return 0
  const attributes = Object.entries(readObjectField(instancing, 'attributes', 'Instancing attributes'))
  const [first] = attributes
  // The first count stands for all, since countInstances refuses attributes whose counts differ.
  // Without attributes there is one instance.
  const instances = first ? accessors[first[1] as number]!.count : 1
  const others = attributes.filter(([name]) => !PLACING.includes(name))
  // 100 instances with a translation and a three-component colour cost 128 × 100 + 4 × 100 × 3 =
  // 14,000 bytes.
  return (
    128 * instances +
    sum(
      others.map(([, index]) => {
        const { count, components } = accessors[index as number]!
        return 4 * count * components
      }),
    )
  )
}

function trackBytes(animation: JsonObject, lists: ModelLists): number {
  const channels = readObjectList(animation, 'channels', 'Animation channels')
  return sum(
    channels.map(({ target }) => {
      const { node: index, path } = target as { node?: number; path: string }
      if (index === undefined) return 0
      const node = lists.nodes[index]!
      const name = typeof node.name === 'string' ? node.name.length : 0
      const tracks = path === 'weights' ? weightTracks(node, lists) : 1
      // A node named with 6 letters costs 1024 + 2 × 70 = 1,164 bytes a track.
      return tracks * (1024 + 2 * (name + 64))
    }),
  )
}

/** The engine moves every mesh that a node becomes. */
function weightTracks(node: JsonObject, { nodes, records }: ModelLists): number {
  const primitives = records[node.mesh as number]?.primitives.length ?? 0
  if (primitives === 1 && node.camera === undefined) return 1
  // Children without a mesh look up undefined and drop out. A node with 3 primitives and 2
  // morphing children gets 5 tracks.
  const morphing = childNodesOf(node).filter((child) => records[nodes[child]!.mesh as number]?.targets)
  return primitives + morphing.length
}

/** The engine copies names, extras and extensions to each object. */
function nameCost(object: JsonObject | undefined): number {
  if (!object) return 0
  const { name, extras, extensions } = object
  // A name of 10 letters with extras of 7 JSON characters costs 20 + 56 = 76 bytes.
  return 2 * (typeof name === 'string' ? name.length : 0) + 8 * (jsonLength(extras) + jsonLength(extensions))
}

function jsonLength(value: unknown): number {
  // JSON.stringify gives undefined for undefined, which has no length to read.
  return value === undefined ? 0 : JSON.stringify(value).length
}
