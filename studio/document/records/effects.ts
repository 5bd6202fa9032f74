import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Rect, Size } from '@/base/geometry'
import type { TextIn } from '@/base/translate'
import {
  choiceOf,
  type Found,
  keptListOf,
  type Reader,
  readFlag,
  readNumber,
  readText,
  recordOf,
  withDefault,
  withNumbers,
} from '../values/field-readers'
import type { FractionPair } from './placement'
import { normalizePresetSource } from './presets'

export type EffectValues = Record<string, number | boolean | string>

export const readEffectValues: Reader<EffectValues> = (value) =>
  isRecord(value) &&
  Object.values(value).every((entry) => ['number', 'boolean', 'string'].includes(typeof entry))
    ? (value as EffectValues)
    : undefined

const readAudioPulse = recordOf(
  {
    enabled: withDefault(readFlag, true),
    beats: keptListOf(withNumbers<{ frame: number; amplitude: number }>('frame', 'amplitude')),
    durationFrames: readNumber,
    strength: readNumber,
    chroma: readNumber,
    /** 24 bits, red first. */
    glowColorBase: readNumber,
  },
  ['beats', 'durationFrames', 'strength', 'chroma', 'glowColorBase'],
)

export interface AudioPulse extends Found<typeof readAudioPulse> {}

export const readEffect = recordOf(
  {
    id: readText,
    /** On unless false. */
    enabled: readFlag,
    effect: recordOf({ type: choiceOf('gpu-effect'), gpuEffectType: readText, params: readEffectValues }, [
      'type',
      'gpuEffectType',
      'params',
    ]),
    audioPulse: readAudioPulse,
    source: normalizePresetSource,
  },
  ['id', 'effect'],
)

export interface EffectEntry extends Found<typeof readEffect> {}

export interface EffectParamSpec {
  type: 'number' | 'select' | 'boolean' | 'color' | 'text' | 'json' | 'layer'
  label: string
  default: number | boolean | string
  min?: number
  max?: number
  step?: number
  /** Lengths in px of the composition follow the size at which it is drawn. */
  unit?: 'px'
  options?: { value: string; label: string }[]
  /** A number animates unless this is false. */
  animatable?: boolean
  quality?: boolean
  /** For the inspector alone: what it hides can still be animated. */
  visibleWhen?(values: EffectValues): boolean
  /** At other times it changes nothing, stands still and is offered nowhere. */
  actsWhen?(values: EffectValues): boolean
  /** An empty choice stands for the effect's own layer. */
  emptyLayer?: 'self'
  layerKind?: 'audio'
  /** An angle that runs on past a full turn. */
  wrap?: boolean
}

export interface GpuEffectDefinition {
  id: string
  name: string
  category: 'color' | 'blur' | 'distort' | 'generate' | 'stylize' | 'keying' | 'transition' | 'time'
  /** Each pixel depends on the same pixel of the input alone. */
  pointwise?: boolean
  /** What fills the frame still does: at the edges it repeats their colours. */
  keepsCover?: boolean
  /** What is transparent stays so. */
  staysInside?: boolean
  /** The renderer makes it from other frames of the layer than the one being drawn. */
  readsFrames?: boolean
  params: Record<string, EffectParamSpec>
  entryPoint: string
  shader: string
  /** Bytes, a multiple of 16. */
  uniformSize: number
  packUniforms(
    values: EffectValues,
    width: number,
    height: number,
    timeSeconds?: number,
    pass?: number,
  ): Float32Array<ArrayBuffer> | null
  /** Keys of layer parameters whose pictures the shader reads. */
  layerInput?: string
  layerInputs?: string[]
  audio?: EffectAudioInput
  trail?: { x: string; y: string; length: string }
  custom?: CustomEffectInfo
  passes?(values: EffectValues): number
  /**
   * Where a pass before the last draws, when only a part of the picture isn't transparent. The texture keeps what earlier
   * passes drew elsewhere.
   */
  passArea?(values: EffectValues, pass: number, size: Size, part: Rect): Rect
  averagesLight?: boolean
  /** Every pass reads the effect's own input too. */
  readsInput?: boolean
  dataTexture?: DataTextureSpec
  compute?: { dispatch(width: number, height: number): [number, number, number] }
}

interface EffectAudioInput {
  /** Key of the parameter that names the sounding layer. */
  layer: string
  window(values: EffectValues): [offsetSeconds: number, lengthSeconds: number]
  analyse(values: EffectValues, samples: Float32Array, rate: number): number[]
}

/** A texture made on the CPU; `key` changes exactly when its contents would. */
interface DataTextureSpec {
  dimension: '2d' | '3d'
  key(values: EffectValues, colorSpace: PredefinedColorSpace, picture: Size): string
  build(values: EffectValues, colorSpace: PredefinedColorSpace, picture: Size): DataTextureImage
}

/** RGBA in bytes, rows from the top. */
export interface DataTextureImage {
  width: number
  height: number
  depth: number
  data: Uint8Array<ArrayBuffer>
}

interface CustomEffectInfo {
  shaderId: string
  hash: string
  name: string
  inputs: ShaderInput[]
}

/** Lengths in frames; the first direction is the default. */
export interface TransitionDefinition {
  id: string
  label: string
  description: string
  category: TextIn<'editor.transitions.category'>
  icon: string
  hasDirection: boolean
  directions?: TextIn<'library.directions'>[]
  supportedTimings: string[]
  defaultDuration: number
  minDuration: number
  maxDuration: number
  overshoot?: true
  parameters?: TransitionParameter[]
}

export interface TransitionParameter {
  key: string
  label: string
  type: 'number' | 'color'
  defaultValue: number | string
  min?: number
  max?: number
  step?: number
  unit?: string
  description?: string
}

export interface CustomShaderDefinition {
  id: string
  name: string
  description: string
  kind: 'effect' | 'generator' | 'transition'
  /** Functions around an entry of ours, or a whole module. */
  form: 'function' | 'module'
  source: string
  space: 'display' | 'linear'
  alpha: 'premultiplied' | 'straight' | 'opaque'
  controls: ShaderControl[]
  inputs: ShaderInput[]
  passes?: ShaderPass[]
  /** Rounds of loops and calls that one pixel may spend. */
  loopBudget?: number
  origin?: ShaderOrigin
}

export type ShaderControl = { name: string; label?: string; description?: string } & (
  | { type: 'number'; min: number; max: number; default: number; step?: number; unit?: 'px' | '%' }
  | { type: 'int'; min: number; max: number; default: number }
  | { type: 'angle'; default: number; range?: 'wrap' | [number, number] }
  | { type: 'color'; default: string }
  | { type: 'point'; default: FractionPair }
  | { type: 'checkbox'; default: boolean }
  | { type: 'select'; default: string; options: { value: string; label: string }[] }
)

export interface ShaderInput {
  name: string
  label?: string
  description?: string
  required: boolean
  /** The layer is hidden while the effect reads it. */
  consume: boolean
  filter: 'linear' | 'nearest'
  wrap: 'clamp' | 'repeat' | 'mirror'
}

export interface ShaderPass {
  name: string
  kind: 'fragment' | 'compute'
  scale?: 0.5 | 0.25
  region?: [width: number, height: number]
}

export interface ShaderOrigin {
  library?: string
  license?: string
  author?: string
  url?: string
  version?: number
  dialect?: 'shadertoy' | 'isf' | 'glsl'
  originalSource?: string
}
