import type { GenerationParams } from '@quobrix/agent-core/plan/records'
import type { MediaGenerationRequest } from '../records'

export type GenerationMode = MediaGenerationRequest['mode']

export const GENERATION_MODES: readonly GenerationMode[] = ['image', 'video', 'audio', 'voice']

/** A model of the hosted service, as its catalogue describes it. */
export interface GenerationModel {
  /** Its family, a dot and a name: `image.upscale`. */
  id: string
  modality: GenerationMode
  name: string
  vendor: string
  description: string
  tier: string
  output: { kind: GenerationOutput['kind'] }
  /** How long a run usually takes. */
  expectedSeconds?: number
  /** Absent for a model that takes none. */
  prompt?: { maxLength: number; required?: boolean }
  params: readonly GenerationSetting[]
  inputs: readonly GenerationInput[]
  pricing: GenerationPricing
  /** Set while the model cannot be used; `disabled` when the service has switched it off. */
  unavailableReason?: string
}

export type SettingValue = GenerationParams[string]

interface SettingBase {
  key: string
  label: string
  description?: string
  default?: SettingValue
  /** The model leaves it out of account when files are attached. */
  ignoredWithInputs?: boolean
}

export type GenerationSetting = SettingBase &
  (
    | { type: 'choice'; options: readonly { value: SettingValue; label: string }[] }
    | { type: 'boolean' }
    | { type: 'integer' | 'number'; min: number; max: number }
  )

/** Files that a model works from. */
export interface GenerationInput {
  key: string
  kind: 'image' | 'video' | 'audio'
  label?: string
  /** How many files it takes. */
  max: number
  required?: boolean
  /** The input without which this one is left out. */
  requires?: string
  /** Of a picture. */
  maxMegapixels?: number
  /** Long edge to short edge. */
  maxAspectRatio?: number
}

/** In credits. */
export interface GenerationPricing {
  unit: 'item' | 'second' | 'minute' | 'kilocharacter'
  rate: number
  /** Other rates for requests whose settings match. */
  variants?: readonly { when: Readonly<Record<string, SettingValue>>; rate: number }[]
  /** `free` files cost nothing. */
  inputs?: readonly { key: string; rate: number; free?: number }[]
  minimum?: number
  /** The setting with the length; `duration` when left out. */
  durationParam?: string
  fallbackSeconds?: number
}

export interface PricedRequest {
  params: Readonly<Record<string, SettingValue>>
  prompt: string
  /** Files of each input. */
  inputs: Readonly<Record<string, number>>
  outputCount: number
}

/** What the service is sent beside the files. */
export interface GenerationRequest {
  modelId: string
  prompt?: string
  params: Record<string, SettingValue>
}

export interface GenerationIssue {
  /** `prompt`, or the key of a setting or an input. */
  field: string
  message: string
}

/** The service's record of one generation. */
export interface GenerationView {
  id: string
  modelId: string
  modality: GenerationMode
  status: 'queued' | 'running' | 'completed' | 'failed' | 'cancelled'
  createdAt: string
  expectedSeconds?: number
  outputs: readonly GenerationOutput[]
  /** How many are ahead while it is queued. */
  queuePosition?: number
  error?: { message?: string }
  creditsCharged?: number
  creditsRefunded?: number
}

export interface GenerationOutput {
  index: number
  kind: 'image' | 'video' | 'audio'
  contentType: string
}

export interface GenerationJob {
  id: string
  modelId: string
  modality: GenerationMode
  /** Empty when none was sent. */
  prompt: string
  projectId: string | null
  status: GenerationView['status']
  view: GenerationView
  /** The assets of its project that its outputs became, by output index. */
  imported: Readonly<Record<number, string>>
  importing: Readonly<Record<number, true>>
  /** Milliseconds since 1970. */
  createdAt: number
  idempotencyKey?: string
  references: readonly SentReference[]
  /** The settings that were sent; unknown for jobs of other devices. */
  params?: GenerationRequest['params']
}

export interface SentReference {
  input: string
  mediaId: string
}

/** A file that waits in a draft. */
export interface GenerationReference {
  id: string
  file: File
  /** An object address that the reference owns. */
  previewUrl: string
  /** The asset that it came from. */
  mediaId?: string
}

/** What the person prepares in one mode of the panel. */
export interface GenerationDraft {
  modelId: string | null
  prompt: string
  params: Readonly<Record<string, SettingValue>>
  /** By input; one without files is absent. */
  references: Readonly<Record<string, readonly GenerationReference[]>>
}
