/*
 * Turns the buffers, buffer views and accessors of a description into records whose ranges have
 * been checked against the bytes they read. The steps build on each other: buffers give byte
 * arrays, views cut pieces out of them, and accessors are measured against the views. Records keep
 * the order of the description, so an index in the JSON is also an index into the result. Data
 * that is only there in compressed form is carried as null, with its decoded length still known.
 * What has to be unpacked or rebuilt is charged to one decode budget passed through the calls.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { throwReaderError } from './bounded-reading'
import {
  type AccessorRecord,
  COMPONENT_BYTES,
  type ComponentType,
  INDEX_TYPES,
  MESHOPT_EXTENSIONS,
  type ViewRecord,
} from './gltf-records'
import {
  checkModelCount,
  type JsonObject,
  readExtensionEntry,
  readFixedNumbers,
  readObjectList,
  readOptionalIndex,
  readRequiredIndex,
  readWholeNumber,
} from './json-fields'
import type { DecodeBudget, ModelLimits } from './model-limits'

/**
 * How many numbers one element of each type holds.
 */
const COMPONENTS = { SCALAR: 1, VEC2: 2, VEC3: 3, VEC4: 4, MAT2: 4, MAT3: 9, MAT4: 16 }
const MESHOPT_MODES: readonly unknown[] = ['ATTRIBUTES', 'TRIANGLES', 'INDICES']
const LARGEST_COMPRESSED_STRIDE = 256

/** The bytes of each buffer; null for one that only tells how large compressed data will be. */
export function readBuffers(
  description: JsonObject,
  bin: Uint8Array | null,
  limits: ModelLimits,
): (Uint8Array | null)[] {
  const buffers = readObjectList(description, 'buffers', 'buffers')
  checkModelCount(buffers.length, limits.buffers, 'buffers')
  return buffers.map((buffer, index) => {
    // Data has to be inside the file by now; even an embedded data address is refused here.
    if (buffer.uri !== undefined) {
      throwReaderError('external_uri', 'The model points at data outside the file.')
    }
    // The length is read before the fallback test, so a fallback buffer needs a valid one too.
    const length = readWholeNumber(buffer.byteLength, 'A buffer length')
    if (isMeshoptFallback(buffer)) return null
    // Only the first buffer can stand for the data chunk. Any later one has to be a fallback.
    if (index > 0 || !bin) throwReaderError('malformed', 'A buffer has no data in the file.')
    // The chunk may be longer than the buffer because of padding: a buffer of 49 bytes in a chunk
    // of 52 leaves the last 3 out.
    return length <= bin.length
      ? bin.subarray(0, length)
      : throwReaderError('out_of_range', 'A buffer is longer than its data.')
  })
}

/**
 * The flag counts under either name of the extension.
 */
export function isMeshoptFallback(buffer: JsonObject): boolean {
  return MESHOPT_EXTENSIONS.some((name) => readExtensionEntry(buffer, name)?.fallback === true)
}

export function meshoptEntryOf(view: JsonObject): JsonObject | undefined {
  // When a view carries both names, the first one in the list wins.
  return readExtensionEntry(view, MESHOPT_EXTENSIONS[0]) ?? readExtensionEntry(view, MESHOPT_EXTENSIONS[1])
}

export function readBufferViews(
  description: JsonObject,
  buffers: readonly (Uint8Array | null)[],
  limits: ModelLimits,
  budget: DecodeBudget,
): ViewRecord[] {
  const views = readObjectList(description, 'bufferViews', 'bufferViews')
  checkModelCount(views.length, limits.bufferViews, 'buffer views')
  return views.map((view) => {
    const buffer = readRequiredIndex(view.buffer, buffers.length, 'A buffer view’s buffer')
    const offset = readWholeNumber(view.byteOffset, 'A buffer view offset', 0)
    const byteLength = readWholeNumber(view.byteLength, 'A buffer view length')
    // A stride of 0 is treated like a missing one, so accessors fall back to tightly packed
    // elements.
    const byteStride = readWholeNumber(view.byteStride, 'A buffer view stride', 0) || undefined
    if (byteStride && (byteStride < 4 || byteStride > 252 || byteStride % 4 !== 0)) {
      throwReaderError('malformed', 'A buffer view has an invalid stride.')
    }
    if (byteLength < 1) throwReaderError('malformed', 'A buffer view is empty.')
    const compressed = meshoptEntryOf(view)
    // For a compressed view the outer offset is not compared with the buffer, because the bytes to
    // read are named by the extension entry. The outer length is the size after decoding.
    if (compressed) {
      checkCompressedView(compressed, byteLength, buffers, budget)
      return { data: null, byteLength, byteStride }
    }
    const data = buffers[buffer]
    if (!data) throwReaderError('malformed', 'A buffer view reads from a buffer with no data.')
    if (offset + byteLength > data.length) {
      throwReaderError('out_of_range', 'A buffer view reads past its buffer.')
    }
    // The piece shares memory with the buffer; nothing is copied.
    return { data: data.subarray(offset, offset + byteLength), byteLength, byteStride }
  })
}

function checkCompressedView(
  entry: JsonObject,
  viewLength: number,
  buffers: readonly (Uint8Array | null)[],
  budget: DecodeBudget,
): void {
  const buffer = readRequiredIndex(entry.buffer, buffers.length, 'A compressed view’s buffer')
  const data = buffers[buffer]
  // The compressed bytes must really be there, so this buffer can't be a fallback itself.
  if (!data) throwReaderError('malformed', 'A compressed view reads from a buffer with no data.')
  const offset = readWholeNumber(entry.byteOffset, 'A compressed view offset', 0)
  const length = readWholeNumber(entry.byteLength, 'A compressed view length')
  if (offset + length > data.length) {
    throwReaderError('out_of_range', 'A compressed view reads past its buffer.')
  }
  const stride = readWholeNumber(entry.byteStride, 'A compressed view stride')
  const count = readWholeNumber(entry.count, 'A compressed view count')
  if (stride < 1 || stride > LARGEST_COMPRESSED_STRIDE || count < 1) {
    throwReaderError('malformed', 'A compressed view is empty.')
  }
  if (!MESHOPT_MODES.includes(entry.mode)) {
    throwReaderError('malformed', 'A compressed view has an unknown mode.')
  }
  // The view's own length must be exactly what decoding gives: 100 elements of 12 bytes need a
  // view of 1,200. Accessors are later measured against that length without decoding anything.
  if (count * stride !== viewLength) {
    throwReaderError('malformed', 'A compressed view decodes to a size other than its own.')
  }
  // The decoded size is charged, not the compressed one, since a small input can unpack to a lot.
  budget.decode(viewLength)
}

export function readAccessors(
  description: JsonObject,
  views: readonly ViewRecord[],
  limits: ModelLimits,
  budget: DecodeBudget,
): AccessorRecord[] {
  const accessors = readObjectList(description, 'accessors', 'accessors')
  checkModelCount(accessors.length, limits.accessors, 'accessors')
  return accessors.map((accessor) => readAccessor(accessor, views, budget))
}

function readAccessor(
  accessor: JsonObject,
  views: readonly ViewRecord[],
  budget: DecodeBudget,
): AccessorRecord {
  const componentType = readWholeNumber(accessor.componentType, 'An accessor component type')
  const { type } = accessor
  // Own keys only, so a type such as toString, which each object inherits, isn't taken for a known
  // one.
  if (!isComponentType(componentType) || typeof type !== 'string' || !Object.hasOwn(COMPONENTS, type)) {
    throwReaderError('malformed', 'An accessor has an unknown type.')
  }
  const components = COMPONENTS[type as keyof typeof COMPONENTS]
  const componentBytes = COMPONENT_BYTES[componentType]
  const count = readWholeNumber(accessor.count, 'An accessor count')
  if (count < 1) throwReaderError('malformed', 'An accessor is empty.')
  const byteOffset = readWholeNumber(accessor.byteOffset, 'An accessor offset', 0)
  // The size of one number decides the alignment: a float may start at 4 or 8, but not at 6.
  if (byteOffset % componentBytes !== 0) throwReaderError('malformed', 'An accessor is not aligned.')
  const bufferView = readOptionalIndex(accessor.bufferView, views.length, 'An accessor’s buffer view')
  const view = bufferView === undefined ? undefined : views[bufferView]
  const elementBytes = components * componentBytes
  // The stride belongs to the view. Without one, or without a view, the elements follow each other
  // directly.
  const stride = view?.byteStride ?? elementBytes
  // A stride that is a multiple of the number size also keeps the division in decodedElements
  // whole.
  if (stride < elementBytes || stride % componentBytes !== 0) {
    throwReaderError('malformed', 'An accessor’s elements overlap.')
  }
  const record: AccessorRecord = {
    count,
    components,
    componentType,
    componentBytes,
    type,
    bufferView,
    byteOffset,
    stride,
    normalized: accessor.normalized === true,
    min: readFixedNumbers(accessor.min, components, 'An accessor minimum'),
    max: readFixedNumbers(accessor.max, components, 'An accessor maximum'),
    sparse: accessor.sparse !== undefined,
  }
  // The last element needs only its own bytes, not a full stride. Three elements of 12 bytes with
  // a stride of 16 end at 2 × 16 + 12 = 44, so a view of 44 bytes is enough.
  if (view) checkInView(byteOffset + stride * (count - 1) + elementBytes, view, 'An accessor')
  // Runs after the record is complete, as it needs the count, the element size and the stride from
  // it.
  if (record.sparse) checkSparse(accessor.sparse, record, views, budget)
  return record
}

function isComponentType(value: number): value is ComponentType {
  // The number is turned into a key here, which is how the table's entries are stored.
  return Object.hasOwn(COMPONENT_BYTES, value)
}

function checkInView(end: number, view: ViewRecord, label: string): void {
  if (end > view.byteLength) throwReaderError('out_of_range', `${label} reads past its buffer view.`)
}

function checkSparse(
  sparse: unknown,
  accessor: AccessorRecord,
  views: readonly ViewRecord[],
  budget: DecodeBudget,
): void {
  if (!isRecord(sparse)) throwReaderError('malformed', 'A sparse accessor is not an object.')
  const count = readWholeNumber(sparse.count, 'A sparse count')
  // At least one value is replaced and at most as many as the accessor has.
  if (count < 1 || count > accessor.count) {
    throwReaderError('out_of_range', 'A sparse accessor changes more values than it has.')
  }
  const { indices, values } = sparse
  if (!isRecord(indices)) throwReaderError('malformed', 'Sparse indices.')
  if (!isRecord(values)) throwReaderError('malformed', 'Sparse values.')

  const indexType = readWholeNumber(indices.componentType, 'A sparse index type')
  if (!isComponentType(indexType) || !INDEX_TYPES.includes(indexType)) {
    throwReaderError('malformed', 'A sparse index type is invalid.')
  }
  const indexView = views[readRequiredIndex(indices.bufferView, views.length, 'Sparse indices')]!
  const indexOffset = readWholeNumber(indices.byteOffset, 'A sparse index offset', 0)
  const indexBytes = COMPONENT_BYTES[indexType]
  // Has to come before the indices are scanned below: a DataView throws a RangeError when it reads
  // past its end.
  checkInView(indexOffset + count * indexBytes, indexView, 'Sparse indices')
  const valueView = views[readRequiredIndex(values.bufferView, views.length, 'Sparse values')]!
  const valueOffset = readWholeNumber(values.byteOffset, 'A sparse value offset', 0)
  // Replacement values are packed tightly, whatever the stride of the accessor they change.
  const elementBytes = accessor.components * accessor.componentBytes
  checkInView(valueOffset + count * elementBytes, valueView, 'Sparse values')

  const largest = largestValue(indexView, {
    count,
    components: 1,
    componentType: indexType,
    byteOffset: indexOffset,
    stride: indexBytes,
  })
  // Indices count from 0, so for 10 elements the largest allowed is 9.
  if (largest >= accessor.count) {
    throwReaderError('out_of_range', 'A sparse index points past its accessor.')
  }
  // The whole accessor is charged, not just the replaced values.
  budget.decode(decodedElements(accessor) * accessor.componentBytes)
}

/** Numbers once read, gaps between the elements included. */
export function decodedElements(accessor: AccessorRecord): number {
  const { count, components, componentBytes, stride, bufferView } = accessor
  const isPacked = bufferView === undefined || stride === components * componentBytes
  // Interleaved data is counted with its gaps. Three elements of three floats and a stride of 16
  // give 3 × 16 / 4 = 12 numbers, while packed ones give 9.
  return isPacked ? count * components : (count * stride) / componentBytes
}

/** Of unsigned numbers; −1 when the data isn't there as it is. */
export function largestAccessorValue(accessor: AccessorRecord, views: readonly ViewRecord[]): number {
  // Sparse values would replace some of the stored ones, so the stored bytes alone don't tell the
  // largest.
  if (accessor.sparse || accessor.bufferView === undefined) return -1
  return largestValue(views[accessor.bufferView]!, accessor)
}

/**
 * Scans all components of all elements, so the cost grows with the accessor. The range must have
 * been checked against the view before. Numbers are read as unsigned and little-endian, so signed
 * or float types would give wrong results.
 */
function largestValue(
  { data }: ViewRecord,
  {
    count,
    components,
    componentType,
    byteOffset,
    stride,
  }: Pick<AccessorRecord, 'count' | 'components' | 'componentType' | 'byteOffset' | 'stride'>,
): number {
  // A compressed view has no readable bytes here, and −1 is below any real index.
  if (!data) return -1
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const bytes = COMPONENT_BYTES[componentType]
  const read =
    bytes === 1
      ? (at: number) => view.getUint8(at)
      : bytes === 2
        ? (at: number) => view.getUint16(at, true)
        : (at: number) => view.getUint32(at, true)
  let largest = -1
  for (let element = 0; element < count; element++) {
    // Offsets count from the start of the view, not of the buffer, because the DataView begins
    // where the view does.
    const start = byteOffset + element * stride
    for (let component = 0; component < components; component++) {
      const value = read(start + component * bytes)
      if (value > largest) largest = value
    }
  }
  return largest
}
