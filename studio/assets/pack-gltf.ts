/*
 * Turns a glTF description and its companion files into one GLB. Buffers are gathered first into a
 * single binary chunk, and their new positions are recorded by old index; then buffer views are
 * rewritten to those positions, and images named by URI are appended as views of their own. Views
 * and images keep their order, so references to them elsewhere in the description stay valid. The
 * builder fixes offsets as pieces are added but joins them only at the end.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newReason } from '@/base/text-error'
import { throwReaderError } from './bounded-reading'
import { encodeGlb, paddedLength, parseModelJson } from './glb'
import { isMeshoptFallback } from './gltf-buffers'
import { probeModelImage } from './gltf-images'
import { MESHOPT_EXTENSIONS } from './gltf-records'
import { IMAGE_MEDIA_TYPES } from './image-probe'
import { type JsonObject, readExtensionEntry, readObjectList, readWholeNumber } from './json-fields'
import { MODEL_LIMITS, type ModelLimits } from './model-limits'
import { decodeDataUri, resolveModelUri } from './model-uri'

/** Where the data of an old buffer lies now. */
interface Placement {
  /**
   * 0 is the binary chunk; fallback buffers, which have no data, follow from 1.
   */
  buffer: number
  offset: number
}

type CompanionFiles = ReadonlyMap<string, Uint8Array>

/** One binary file out of a description and the files that it names, by their path in its folder. */
export function packGltfModel(
  description: Uint8Array,
  files: CompanionFiles,
  limits: ModelLimits = MODEL_LIMITS,
): Uint8Array {
  const doc = parseModelJson(description, limits)
  const bin = new GlbBinBuilder(limits)
  const { placements, fallbacks } = placeBuffers(doc, files, bin, limits)
  const views = readObjectList(doc, 'bufferViews', 'bufferViews').map((view) => moveView(view, placements))
  // Must come after the views are moved: `embedImage` appends to `views`, and its new entries
  // already hold final offsets.
  const images = readObjectList(doc, 'images', 'images').map((image) =>
    image.uri === undefined ? image : embedImage(image, files, { bin, views, limits }),
  )
  if (!isRecord(doc.asset)) throwReaderError('malformed', 'The file has no glTF asset version.')
  // Fallback buffers only stand in for compressed data that lies in another buffer. Their numbers
  // also count on buffer 0 being there.
  if (fallbacks.length > 0 && bin.length === 0) {
    throwReaderError('malformed', 'A compressed model has no data.')
  }
  const packed: JsonObject = { ...doc }
  const lists = {
    buffers: [...(bin.length > 0 ? [{ byteLength: bin.length }] : []), ...fallbacks],
    bufferViews: views,
    images,
  }
  // glTF allows no empty lists, so a key without entries is removed, even if the description had
  // it.
  for (const [key, list] of Object.entries(lists)) {
    if (list.length > 0) packed[key] = list
    else delete packed[key]
  }
  const glb = encodeGlb(packed, bin.length > 0 ? bin.bytes() : null)
  // The builder has limited the binary part alone; the JSON and the chunk heads come on top.
  if (glb.length > limits.fileBytes) throwReaderError('too_large', 'The packed model is too large.')
  return glb
}

/** Pieces of data, each on a multiple of 4 bytes. */
class GlbBinBuilder {
  length = 0
  private readonly pieces: { offset: number; bytes: Uint8Array }[] = []

  constructor(private readonly limits: ModelLimits) {}

  add(bytes: Uint8Array): number {
    const offset = this.length
    this.pieces.push({ offset, bytes })
    // 10 bytes added at 0 set the length to 12, where the next piece starts. The length thus
    // includes the padding after the last piece.
    this.length = paddedLength(offset + bytes.length)
    if (this.length > this.limits.fileBytes) {
      throwReaderError('too_large', 'The packed model is too large.')
    }
    return offset
  }

  bytes(): Uint8Array {
    // A new array is zeroed, so the gaps between pieces are zeros.
    const whole = new Uint8Array(this.length)
    for (const { offset, bytes } of this.pieces) whole.set(bytes, offset)
    return whole
  }
}

function placeBuffers(doc: JsonObject, files: CompanionFiles, bin: GlbBinBuilder, limits: ModelLimits) {
  const buffers = readObjectList(doc, 'buffers', 'buffers')
  if (buffers.length > limits.buffers) throwReaderError('too_many', 'The model has too many buffers.')
  const fallbacks: JsonObject[] = []
  const placements = buffers.map((buffer): Placement => {
    const length = readWholeNumber(buffer.byteLength, 'A buffer length')
    if (buffer.uri === undefined && isMeshoptFallback(buffer)) {
      fallbacks.push(buffer)
      // Read after the push, so the first fallback gets 1, matching the order in which `buffers`
      // is written.
      return { buffer: fallbacks.length, offset: 0 }
    }
    const bytes = modelFileBytes(buffer.uri, files, limits)
    if (length > bytes.length) throwReaderError('out_of_range', 'A buffer is longer than its file.')
    // A file may be longer than the buffer declares; only the declared part is packed.
    return { buffer: 0, offset: bin.add(bytes.subarray(0, length)) }
  })
  return { placements, fallbacks }
}

function modelFileBytes(uri: unknown, files: CompanionFiles, limits: ModelLimits): Uint8Array {
  // Reached by a buffer without a URI that is no fallback.
  if (typeof uri !== 'string') throwReaderError('malformed', 'A buffer has no data in the file.')
  const target = resolveModelUri(uri)
  if (target.kind === 'data') return decodeDataUri(uri, limits)
  return (
    files.get(target.path) ??
    throwReaderError('external_uri', newReason('errors.modelNeedsFile', { name: target.path }))
  )
}

function moveView(view: JsonObject, placements: readonly Placement[]): JsonObject {
  const moved = moveRange(view, placements, 'buffer view')
  // A compressed view names a second range, that of its compressed bytes, with a buffer and offset
  // of its own. It has to move too, or it would still point by the old numbering.
  const entries = MESHOPT_EXTENSIONS.flatMap((name) => {
    const entry = readExtensionEntry(view, name)
    return entry ? [[name, moveRange(entry, placements, 'compressed view')]] : []
  })
  if (entries.length === 0) return moved
  return { ...moved, extensions: { ...(view.extensions as JsonObject), ...Object.fromEntries(entries) } }
}

function moveRange(range: JsonObject, placements: readonly Placement[], kind: string): JsonObject {
  const placement = placements[readWholeNumber(range.buffer, `A ${kind}’s buffer`)]
  if (!placement) throwReaderError('out_of_range', `A ${kind}’s buffer does not exist.`)
  const offset = readWholeNumber(range.byteOffset, `A ${kind} offset`, 0)
  // If the old buffer was placed at 12, a view at offset 8 in it now starts at 20. Fields other
  // than these two are kept.
  return { ...range, buffer: placement.buffer, byteOffset: placement.offset + offset }
}

function embedImage(
  { uri, ...image }: JsonObject,
  files: CompanionFiles,
  { bin, views, limits }: { bin: GlbBinBuilder; views: JsonObject[]; limits: ModelLimits },
): JsonObject {
  const bytes = modelFileBytes(uri, files, limits)
  const { format } = probeModelImage(bytes)
  views.push({ buffer: 0, byteOffset: bin.add(bytes), byteLength: bytes.length })
  // `uri` was split off above, since an image has either a URI or a view. The media type comes
  // from the bytes and overrides one that the file gives.
  return { ...image, bufferView: views.length - 1, mimeType: IMAGE_MEDIA_TYPES[format] }
}
