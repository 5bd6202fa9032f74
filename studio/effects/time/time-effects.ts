/*
 * Defines effects that need more than the current frame or work on the clip's own timing, and
 * lists them with the two from the neighbouring modules. Four come from drawnByRenderer, whose
 * shader hands the input through unchanged; their parameters are there for the renderer to act on.
 * The imported two bring shaders of their own.
 */
import { clamp } from '@/base/clamp'
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { layerParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { upscale } from './upscale'
import { videoDenoise } from './video-denoise'

/**
 * The helper is a function declaration further down, which is hoisted; as a const it would not yet
 * exist when this line runs. What follows the spread replaces the helper's defaults, so the order
 * matters.
 */
const posterizeTime: GpuEffectDefinition = {
  ...drawnByRenderer('gpu-posterize-time', 'Posterize Time', 'posterizeTimeFragment', {
    frameRate: { ...numberParam('Frame Rate', 8, 1, 60), animatable: false },
    phase: { ...numberParam('Phase', 0, 0, 1, 0.01), animatable: false },
  }),
  // It holds the frame that the layer's values are taken from.
  readsFrames: false,
  // Values that are not finite fall back to 8 and 0, and a rate of 0 becomes 1. Two zeros fill the
  // 16 bytes.
  packUniforms: ({ frameRate, phase }: EffectValues) =>
    new Float32Array([clamp(finiteOr(frameRate, 8), 1, 60), clamp(finiteOr(phase, 0), 0, 1), 0, 0]),
}

/**
 * Keeps the helper's zero uniforms, so no echo setting reaches the shader.
 */
const echo = drawnByRenderer('gpu-echo', 'Echo', 'echoFragment', {
  echoTime: numberParam('Echo Time', -0.033333, -10, 10, 0.001),
  numberOfEchoes: numberParam('Number Of Echoes', 3, 0, 16),
  startingIntensity: numberParam('Starting Intensity', 1, 0, 4, 0.01),
  decay: numberParam('Decay', 0.5, -4, 4, 0.01),
  operator: selectParam(
    'Operator',
    [
      ['add', 'Add'],
      ['maximum', 'Maximum'],
      ['minimum', 'Minimum'],
      ['screen', 'Screen'],
      ['composite-back', 'Composite in Back'],
      ['composite-front', 'Composite in Front'],
      ['blend', 'Blend'],
    ],
    'composite-front',
  ),
})

/**
 * layerInput has to name the key of the layer parameter above.
 */
const timeDisplacement: GpuEffectDefinition = {
  ...drawnByRenderer('gpu-time-displacement', 'Time Displacement', 'timeDisplacementFragment', {
    mapLayer: { ...layerParam('Displacement Map Layer'), emptyLayer: 'self' },
    maxTime: numberParam('Max Displacement Time', 0.5, 0, 10, 0.01),
    timeResolution: numberParam('Time Resolution', 8, 1, 60),
    mapBehavior: selectParam(
      'Map Behavior',
      [
        ['center', 'Center'],
        ['stretch', 'Stretch'],
        ['tile', 'Tile'],
      ],
      'stretch',
    ),
  }),
  layerInput: 'mapLayer',
}

const pixelMotionBlur = drawnByRenderer(
  'gpu-pixel-motion-blur',
  'Pixel Motion Blur',
  'pixelMotionBlurFragment',
  {
    shutterAngle: numberParam('Shutter Angle', 180, 0, 720),
    samples: { ...numberParam('Samples', 16, 2, 64), animatable: false },
  },
)

export const TIME_EFFECTS: readonly GpuEffectDefinition[] = [
  posterizeTime,
  echo,
  timeDisplacement,
  pixelMotionBlur,
  videoDenoise,
  upscale,
]

/** No pass over one frame sees another one: the renderer does what the effect is for, and its shader copies. */
function drawnByRenderer(
  id: string,
  name: string,
  entryPoint: string,
  params: Record<string, EffectParamSpec>,
): GpuEffectDefinition {
  // The entry point is also written into the shader as the function's name, so the two cannot
  // drift apart, but it must be a valid WGSL identifier.
  return {
    id,
    name,
    entryPoint,
    params,
    category: 'time',
    readsFrames: true,
    uniformSize: 16,
    // Four floats match the uniformSize of 16 bytes.
    packUniforms: () => new Float32Array(4),
    shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
@fragment fn ${entryPoint}(input: VertexOutput) -> @location(0) vec4f {
  return inputAt(input.uv);
}
`,
  }
}
