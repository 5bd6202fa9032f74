import type { Tensor } from 'onnxruntime-web/webgpu'
import type { Size } from '@/base/geometry'
import { loadInferenceRuntime } from './inference-runtime'

/** What a model was trained on, for each colour from 0 to 1. */
export interface ColorSpread {
  mean: readonly [number, number, number]
  deviation: readonly [number, number, number]
}

const AS_IT_IS: ColorSpread = { mean: [0, 0, 0], deviation: [1, 1, 1] }

/** RGBA pixels as models take them: one colour after the other. */
export async function pictureTensor(
  pixels: Uint8ClampedArray,
  { width, height }: Size,
  { mean, deviation }: ColorSpread = AS_IT_IS,
): Promise<Tensor> {
  const { Tensor } = await loadInferenceRuntime()
  const count = width * height
  const picture = new Float32Array(3 * count)
  for (let channel = 0; channel < 3; channel++) {
    const scale = 1 / (255 * deviation[channel]!)
    const offset = mean[channel]! / deviation[channel]!
    for (let pixel = 0; pixel < count; pixel++) {
      picture[channel * count + pixel] = pixels[pixel * 4 + channel]! * scale - offset
    }
  }
  return new Tensor('float32', picture, [1, 3, height, width])
}
