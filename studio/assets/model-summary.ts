/*
 * Condenses a checked model into plain data: counts, bounds, names, surface looks, animation
 * lengths and warnings. It relies on the structure check having run, since indices and lists are
 * cast and followed here without another test. Names from the file pass through one path, which
 * first cleans them and then makes them unique within their list, so a name's place in the result
 * is the index of its object in the file. Mesh names are built the same way for the summary and
 * for other callers, so both agree.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { clamp } from '@/base/clamp'
import { formatHexColor, linearToSrgb } from '@/base/color'
import type { AccessorRecord, ValidatedModel, ViewRecord } from './gltf-records'
import { type JsonObject, readNameList, readObjectField, readObjectList } from './json-fields'
import { modelBounds } from './model-bounds'
import type { ModelAnimation, ModelSummary, SurfaceLook } from './records'

const LONGEST_NAME = 64

/** Leaves room for the number of a repeated name. */
const LONGEST_STEM = 58

const MOST_WARNINGS = 32
const LONGEST_EXTENSION = 64

/** What the library keeps and shows of a model. */
export function summarizeModel(model: ValidatedModel): ModelSummary {
  const { doc, images, meshes, nodes, triangles } = model
  const warnings = [...model.warnings]
  // `warnings` is a copy, so whatever is added to it here leaves the model's own list alone. The
  // bounds come before the result is put together, so their warnings are in it.
  const bounds = modelBounds(model, warnings)
  const list = (key: string) => readObjectList(doc, key, key)
  const extensions = (key: string) =>
    readNameList(doc, key, key).map((name) => name.slice(0, LONGEST_EXTENSION))
  // Counted per primitive: two primitives that share one set of vertices add it twice.
  const vertices = meshes.flatMap(({ primitives }) => primitives.map((primitive) => primitive.vertices))
  return {
    triangles,
    vertices: vertices.reduce((sum, count) => sum + count, 0),
    bounds,
    nodes: nodes.length,
    meshes: meshes.length,
    materials: namesOf(list('materials'), 'Material'),
    surfaces: list('materials').map(surfaceOf),
    textures: {
      count: list('textures').length,
      largestEdge: Math.max(0, ...images.map(({ width, height }) => Math.max(width, height))),
      imageKinds: [...new Set(images.map(({ format }) => format))].sort(),
    },
    animations: animationsOf(model),
    morphTargets: morphTargetsOf(model),
    skins: list('skins').map(({ joints }) => (joints as unknown[]).length),
    extensionsUsed: extensions('extensionsUsed'),
    extensionsRequired: extensions('extensionsRequired'),
    warnings: [...new Set(warnings)].slice(0, MOST_WARNINGS),
  }
}

/** By the mesh's index, as the summary and its morph targets name them. */
export function modelMeshNames({ doc }: Pick<ValidatedModel, 'doc'>): string[] {
  return namesOf(readObjectList(doc, 'meshes', 'meshes'), 'Mesh')
}

function namesOf(objects: readonly JsonObject[], kind: string): string[] {
  // The fallback counts from 1, so a nameless third mesh becomes "Mesh 3". Cleaning has to come
  // first, because two different raw names can become equal through it.
  return uniqueModelNames(objects.map(({ name }, index) => cleanModelName(name, `${kind} ${index + 1}`)))
}

function surfaceOf(material: JsonObject): SurfaceLook {
  const look = readObjectField(material, 'pbrMetallicRoughness', 'A surface')
  const extensions = readObjectField(material, 'extensions', 'Extensions of a material')
  const glow = readObjectField(extensions, 'KHR_materials_emissive_strength', 'An emissive strength')
  // glTF takes 1 for each of these factors when it is absent, and a value that is no finite number
  // is treated alike.
  const numberOr1 = (value: unknown) => (Number.isFinite(value) ? (value as number) : 1)
  const light = Array.isArray(look.baseColorFactor) ? look.baseColorFactor : []
  // The file gives linear light while the hex colour is sRGB. Clamping comes first, so a factor of
  // 1.5 shows as full and -0.2 as none.
  const channel = (index: number) => linearToSrgb(clamp(numberOr1(light[index]), 0, 1))
  return {
    color: formatHexColor([channel(0), channel(1), channel(2)]),
    metalness: numberOr1(look.metallicFactor),
    roughness: numberOr1(look.roughnessFactor),
    emissiveIntensity: numberOr1(glow.emissiveStrength),
  }
}

function animationsOf({ doc, accessors, views }: ValidatedModel): ModelAnimation[] {
  const animations = readObjectList(doc, 'animations', 'animations')
  const names = namesOf(animations, 'Animation')
  return animations.map((animation, index) => {
    const samplers = readObjectList(animation, 'samplers', 'Animation samplers')
    const channels = readObjectList(animation, 'channels', 'Animation channels')
    // The length of an animation is the latest end among its samplers; one without samplers lasts
    // 0 seconds.
    const ends = samplers.map(({ input }) => lastTime(accessors[input as number]!, views))
    // A channel may lack a target node, and such a channel is not counted. Several channels that
    // move one node, say its position and rotation, count as one target.
    const moved = channels.map(({ target }) => (target as { node?: number }).node)
    return {
      name: names[index]!,
      seconds: Math.max(0, ...ends),
      targets: new Set(moved.filter((node) => node !== undefined)).size,
    }
  })
}

/** Compressed times tell only the maximum that the file gives. */
function lastTime(times: AccessorRecord, views: readonly ViewRecord[]): number {
  const { bufferView, sparse, count, stride, byteOffset, max } = times
  // Sparse times have replacements stored elsewhere, so the base data alone could give a wrong
  // end; `max` is taken for them too.
  const data = bufferView === undefined || sparse ? null : views[bufferView]!.data
  // Key times ascend, so the last one is the end. With 25 keys, a stride of 4 and an offset of 0
  // it is read at byte 96, little-endian as glTF stores it.
  const seconds = data
    ? new DataView(data.buffer, data.byteOffset).getFloat32(byteOffset + (count - 1) * stride, true)
    : (max?.[0] ?? 0)
  return Number.isFinite(seconds) ? seconds : 0
}

function morphTargetsOf(model: ValidatedModel): ModelSummary['morphTargets'] {
  const names = modelMeshNames(model)
  return readObjectList(model.doc, 'meshes', 'meshes').flatMap((mesh, index) => {
    // `index` runs over all meshes, including those skipped below, which keeps `names[index]` on
    // the right mesh.
    const { targets } = model.meshes[index]!
    if (targets === 0) return []
    // Where exporters put the names, which the format has no field for.
    const given = isRecord(mesh.extras) ? mesh.extras.targetNames : undefined
    // The count comes from the geometry, not from the list of names: surplus names are dropped,
    // and missing ones become "Target 3" and the like.
    const labels = Array.from({ length: targets }, (_, target) =>
      cleanModelName(Array.isArray(given) ? given[target] : undefined, `Target ${target + 1}`),
    )
    return [{ mesh: names[index]!, targets: uniqueModelNames(labels) }]
  })
}

/** A name of a foreign file as the editor shows and stores it; a colon parts the keys that hold it. */
function cleanModelName(name: unknown, fallback: string): string {
  if (typeof name !== 'string') return fallback
  // Cutting to 128 before the split bounds the work on a huge name, yet leaves spare characters
  // for the trimming that follows.
  const printable = [...name.slice(0, 128)].map((character) => {
    const code = character.charCodeAt(0)
    return code < 32 || code === 127 || character === ':' ? ' ' : character
  })
  // Trimmed twice, as the cut can leave a space at the end. A name of nothing but blanks and
  // control characters ends up empty and takes the fallback.
  return printable.join('').trim().slice(0, LONGEST_NAME).trim() || fallback
}

function uniqueModelNames(names: readonly string[]): string[] {
  const given = new Set<string>()
  // Remembers the next number to try per stem, so that thousands of equal names don't each count
  // up from 2.
  const nextNumbers = new Map<string, number>()
  return names.map((name) => {
    const stem = name.slice(0, LONGEST_STEM)
    let number = nextNumbers.get(stem) ?? 2
    let unique = name
    // Three times "Leg" gives "Leg", "Leg 2" and "Leg 3". The loop also steps over a number that
    // the file itself uses: "A 2", "A", "A" gives "A 2", "A", "A 3".
    for (; given.has(unique); number++) unique = `${stem} ${number}`
    nextNumbers.set(stem, number)
    given.add(unique)
    return unique
  })
}
