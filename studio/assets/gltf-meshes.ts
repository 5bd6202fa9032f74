/*
 * Turns the described meshes into records of counts and flags, refusing malformed geometry and
 * charging the decode budget for Draco streams and morph targets on the way. Control runs from the
 * mesh list down to one primitive, whose vertex and element counts are settled first because the
 * Draco and morph target checks compare against them. All primitives share one set of claimed
 * accessors, those that a Draco stream fills. That set must be complete before the generated
 * accessors are charged, or Draco data would be paid for twice.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { throwReaderError } from './bounded-reading'
import { readDracoHeader } from './draco-header'
import { largestAccessorValue } from './gltf-buffers'
import {
  type AccessorRecord,
  DRACO,
  INDEX_TYPES,
  type MeshRecord,
  type PrimitiveRecord,
  type ViewRecord,
} from './gltf-records'
import {
  checkModelCount,
  type JsonObject,
  readExtensionEntry,
  readObjectField,
  readObjectList,
  readOptionalIndex,
  readRequiredIndex,
  readWholeNumber,
} from './json-fields'
import type { DecodeBudget, ModelLimits } from './model-limits'

/**
 * The accessors and views must be read already, as indices are checked against their lengths and
 * then used to look them up. The budget is shared and is charged as a side effect.
 */
interface GeometryData {
  views: readonly ViewRecord[]
  accessors: readonly AccessorRecord[]
  limits: ModelLimits
  budget: DecodeBudget
}

interface MeshCheck extends GeometryData {
  /** Accessors whose data a Draco stream will bring. */
  claimed: Set<number>
}

const TRIANGLES = 4
const TRIANGLE_FAN = 6
/** Attributes that the engine morphs, 16 bytes a vertex. */
const MORPHED = ['POSITION', 'NORMAL', 'COLOR_0']
const MORPHED_BYTES = 16

export function readMeshes(
  description: JsonObject,
  data: GeometryData,
): { meshes: MeshRecord[]; claimed: ReadonlySet<number> } {
  const { limits } = data
  // The spread leaves the caller's object without a claimed set, while budget remains the same
  // object and keeps its running total.
  const check: MeshCheck = { ...data, claimed: new Set() }
  const materials = readObjectList(description, 'materials', 'materials').length
  const meshes = readObjectList(description, 'meshes', 'meshes')
  checkModelCount(meshes.length, limits.meshes, 'meshes')
  let primitiveCount = 0
  let vertices = 0
  const records = meshes.map((mesh) => {
    const primitives = readObjectList(mesh, 'primitives', 'Mesh primitives')
    if (primitives.length === 0) throwReaderError('malformed', 'A mesh has no primitives.')
    // Added up across meshes and checked before this mesh's primitives are read, so an oversized
    // model stops early.
    primitiveCount += primitives.length
    checkModelCount(primitiveCount, limits.primitives, 'primitives')
    const read = primitives.map((primitive) => {
      readOptionalIndex(primitive.material, materials, 'A primitive’s material')
      return readPrimitive(primitive, check)
    })
    // Vertices count once per primitive: two primitives over the same accessor of 1,000 vertices
    // count as 2,000.
    vertices += read.reduce((sum, primitive) => sum + primitive.vertices, 0)
    if (vertices > limits.vertices) {
      throwReaderError('too_large', `The model has more than ${limits.vertices} vertices.`)
    }
    // Math.max of nothing would be −Infinity; the refusal of empty meshes above prevents that.
    return { primitives: read, targets: Math.max(...read.map(({ targets }) => targets)) }
  })
  return { meshes: records, claimed: check.claimed }
}

/** Accessors without data are made of zeros. */
export function chargeGeneratedAccessors(
  accessors: readonly AccessorRecord[],
  claimed: ReadonlySet<number>,
  budget: DecodeBudget,
): void {
  accessors.forEach(({ bufferView, sparse, count, components, componentBytes }, index) => {
    // Claimed accessors were charged in checkDracoPrimitive, so only those with no source at all
    // remain. One of 1,000 three-component floats costs 12,000 bytes, whether or not a mesh uses
    // it.
    if (bufferView === undefined && !sparse && !claimed.has(index)) {
      budget.decode(count * components * componentBytes)
    }
  })
}

function readPrimitive(primitive: JsonObject, check: MeshCheck): PrimitiveRecord {
  const { accessors, views } = check
  const draco = readExtensionEntry(primitive, DRACO)
  const attributes = readAttributes(primitive, accessors)
  const position = attributes.get('POSITION')
  // POSITION sets the vertex count. Without it the count is 0, and any other attribute must then
  // be empty too.
  const vertices = position === undefined ? 0 : accessors[position]!.count
  for (const index of attributes.values()) {
    if (accessors[index]!.count !== vertices) {
      throwReaderError('malformed', 'A primitive’s attributes have different vertex counts.')
    }
  }
  const mode = readWholeNumber(primitive.mode, 'A primitive mode', TRIANGLES)
  if (mode > TRIANGLE_FAN) throwReaderError('malformed', 'A primitive has an unknown mode.')
  const indices = readOptionalIndex(primitive.indices, accessors.length, 'A primitive’s indices')
  const indexAccessor = indices === undefined ? undefined : accessors[indices]!
  if (indexAccessor) {
    const { type, componentType, normalized } = indexAccessor
    if (type !== 'SCALAR' || !INDEX_TYPES.includes(componentType) || normalized) {
      throwReaderError('malformed', 'A primitive’s indices are not whole numbers.')
    }
    // Indices start at 0, so with 3 vertices the largest allowed is 2. Draco primitives are left
    // out because their indices come from the stream, not from the accessor's view.
    if (!draco && largestAccessorValue(indexAccessor, views) >= vertices) {
      throwReaderError('out_of_range', 'A triangle names a vertex that does not exist.')
    }
  }
  // An index accessor decides how much is drawn; without one the vertices are taken in order.
  const elements = indexAccessor?.count ?? vertices
  if (draco) checkDracoPrimitive(draco, attributes, { vertices, elements, indices }, check)
  return {
    vertices,
    position,
    mode,
    elements,
    triangles: triangleCount(mode, elements),
    targets: countMorphTargets(primitive, vertices, check),
    draco: draco !== undefined,
    indexed: indexAccessor !== undefined,
  }
}

/**
 * Seven elements make 2 plain triangles, the odd one being dropped, but 5 as a strip or fan.
 * Points and lines make none, and the floor of 0 covers strips too short for a triangle.
 */
function triangleCount(mode: number, elements: number): number {
  if (mode < TRIANGLES) return 0
  return mode === TRIANGLES ? Math.floor(elements / 3) : Math.max(0, elements - 2)
}

function readAttributes(
  primitive: JsonObject,
  accessors: readonly AccessorRecord[],
): ReadonlyMap<string, number> {
  const attributes = readObjectField(primitive, 'attributes', 'Primitive attributes')
  // Each index is checked here, so later lookups by these values can rely on finding an accessor.
  return new Map(
    Object.entries(attributes).map(([name, value]) => [
      name,
      readRequiredIndex(value, accessors.length, 'A primitive attribute'),
    ]),
  )
}

function checkDracoPrimitive(
  entry: JsonObject,
  attributes: ReadonlyMap<string, number>,
  { vertices, elements, indices }: { vertices: number; elements: number; indices?: number },
  { views, accessors, budget, claimed }: MeshCheck,
): void {
  const view = views[readRequiredIndex(entry.bufferView, views.length, 'A Draco buffer view')]!
  // The header is read from the raw bytes, which a view that is itself still compressed does not
  // have.
  if (!view.data) throwReaderError('malformed', 'A Draco mesh is stored compressed again.')
  const header = readDracoHeader(view.data)
  if (header === 'unsupported') {
    throwReaderError('unsupported', 'A Draco mesh uses a stream the editor does not read.')
  }
  if (header === 'malformed') throwReaderError('malformed', 'A Draco mesh stream is not valid.')
  // An edgebreaker stream may state fewer points than the accessors hold, but not more; other
  // streams must match exactly.
  const fitsPoints = header.edgebreaker ? header.points <= vertices : header.points === vertices
  // Three elements a face: a stream of 12 faces needs an element count of 36.
  if (header.faces * 3 !== elements || !fitsPoints) {
    throwReaderError('malformed', 'A Draco mesh decodes to another size than its accessors say.')
  }
  if (!isRecord(entry.attributes)) {
    throwReaderError('malformed', 'A Draco primitive has no attribute map.')
  }
  const met = new Set<number>()
  // Indices are charged at 4 bytes each, even when the accessor declares a smaller type.
  let bytes = elements * 4
  for (const [name, value] of Object.entries(entry.attributes)) {
    const id = readWholeNumber(value, 'A Draco attribute id')
    const index = attributes.get(name)
    if (index === undefined) {
      throwReaderError('malformed', 'A Draco attribute is not one of its primitive’s.')
    }
    // Two names may not share an id within one primitive; the set starts afresh for the next.
    if (met.has(id)) throwReaderError('malformed', 'A Draco attribute is named twice.')
    met.add(id)
    claimed.add(index)
    const { components, componentBytes } = accessors[index]!
    // Elements are rounded up to 4 bytes: three 16-bit components take 8 instead of 6, so 100
    // vertices cost 800.
    bytes += vertices * Math.ceil((components * componentBytes) / 4) * 4
  }
  // The indices come from the stream as well, so they must not be charged again as generated
  // zeros.
  if (indices !== undefined) claimed.add(indices)
  budget.decode(bytes)
}

function countMorphTargets(
  { targets }: JsonObject,
  vertices: number,
  { accessors, limits, budget }: MeshCheck,
): number {
  if (targets === undefined) return 0
  if (!Array.isArray(targets)) throwReaderError('malformed', 'Morph targets are not a list.')
  const most = limits.morphTargetsPerMesh
  if (targets.length > most) {
    throwReaderError('too_many', `A mesh has more than ${most} morph targets.`)
  }
  // Collects the names over all targets, not per target, because the charge below applies the
  // union to each of them.
  const names = new Set<string>()
  for (const target of targets) {
    if (!isRecord(target)) throwReaderError('malformed', 'A morph target is not an object.')
    for (const [name, value] of Object.entries(target)) {
      const index = readRequiredIndex(value, accessors.length, 'A morph target')
      if (accessors[index]!.count !== vertices) {
        throwReaderError('malformed', 'A morph target has a different vertex count.')
      }
      if (MORPHED.includes(name)) names.add(name)
    }
  }
  // With 100 vertices and 4 targets, where all move POSITION and a single one also moves NORMAL,
  // the charge is 100 × 2 × 16 × 4 = 12,800 bytes.
  budget.decode(vertices * names.size * MORPHED_BYTES * targets.length)
  return targets.length
}
