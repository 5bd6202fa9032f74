/**
 * Copies a texture into a mappable buffer and reads it back as tightly packed bytes. The copy is
 * only recorded on the caller's encoder, so the row measures travel with the buffer until the work
 * has been submitted and `readTexels` can strip the padding.
 */
export interface TextureCopy {
  buffer: GPUBuffer
  rows: number
  rowBytes: number
  paddedRowBytes: number
}

/**
 * WebGPU wants `bytesPerRow` in multiples of 256 for such copies: 100 texels of 4 bytes are 400
 * bytes and take 512.
 */
const ROW_ALIGNMENT = 256

/** Read it with `readTexels` once the encoder's work is done, and destroy its buffer. */
export function copyTexture(
  device: GPUDevice,
  encoder: GPUCommandEncoder,
  texture: GPUTexture,
  texelBytes: number,
): TextureCopy {
  const { width, height } = texture
  const rowBytes = width * texelBytes
  const paddedRowBytes = Math.ceil(rowBytes / ROW_ALIGNMENT) * ROW_ALIGNMENT
  const buffer = createReadBuffer(device, paddedRowBytes * height)
  encoder.copyTextureToBuffer({ texture }, { buffer, bytesPerRow: paddedRowBytes }, [width, height])
  return { buffer, rows: height, rowBytes, paddedRowBytes }
}

export function createReadBuffer(device: GPUDevice, size: number): GPUBuffer {
  return device.createBuffer({ size, usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ })
}

export async function readBuffer(buffer: GPUBuffer): Promise<Uint8Array<ArrayBuffer>> {
  await buffer.mapAsync(GPUMapMode.READ)
  // The slice is a copy that outlives the mapping, whose own range is detached when the buffer is
  // unmapped or destroyed.
  return new Uint8Array(buffer.getMappedRange().slice(0))
}

/** Row after row without padding. */
export async function readTexels({
  buffer,
  rows,
  rowBytes,
  paddedRowBytes,
}: TextureCopy): Promise<Uint8Array> {
  const padded = await readBuffer(buffer)
  const texels = new Uint8Array(rows * rowBytes)
  for (let row = 0; row < rows; row++) {
    const start = row * paddedRowBytes
    texels.set(padded.subarray(start, start + rowBytes), row * rowBytes)
  }
  return texels
}
