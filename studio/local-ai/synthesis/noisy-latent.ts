/** `tts.json`, as far as it is read. */
export interface SpeechModelConfig {
  ae: { sample_rate: number; base_chunk_size: number }
  ttl: { chunk_compress_factor: number; latent_dim: number }
}

/** The normal noise out of which the model shapes that much speech. */
export function sampleNoisyLatent({ ae, ttl }: SpeechModelConfig, seconds: number) {
  const samplesPerFrame = ae.base_chunk_size * ttl.chunk_compress_factor
  const length = Math.max(1, Math.ceil((seconds * ae.sample_rate) / samplesPerFrame))
  const dimension = ttl.latent_dim * ttl.chunk_compress_factor
  const latentBuffer = new Float32Array(dimension * length)
  // Box and Muller: two even numbers make two normal ones.
  for (let at = 0; at < latentBuffer.length; at += 2) {
    const radius = Math.sqrt(-2 * Math.log(Math.random() || Number.MIN_VALUE))
    const angle = 2 * Math.PI * Math.random()
    latentBuffer[at] = radius * Math.cos(angle)
    latentBuffer[at + 1] = radius * Math.sin(angle) // beyond an odd end nothing is written
  }
  return {
    latentBuffer,
    latentMask: new Float32Array(length).fill(1),
    latentShape: [1, dimension, length],
    latentMaskShape: [1, 1, length],
  }
}
