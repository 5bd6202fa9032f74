/*
 * Loads the voice model from a local folder and keeps its manifest, sessions and tokenizer for
 * later calls. `configure` has to come first; after it, each `ensure` method loads what it lacks
 * and returns at once when that is already there. The manifest leads to the metadata files, these
 * name the model files, and `ensureSession` turns those into inference sessions.
 * `ensureSynthesisLoaded` bundles them into `SpeechModels`, while text goes to the tokenizer in
 * its own context. Changing the folder or thread count drops all of this state together.
 */
import { encodeBase64 } from '@/base/base64'
import {
  createInferenceModel,
  type InferenceModel,
  type InferenceRuntime,
  loadInferenceRuntime,
} from '../models/inference-runtime'
import { CodecStreamingDecodeSession } from './codec-stream'
import { type AssetReader, ModelAssets, normalizeLocalDirectoryPath } from './model-assets'
import { normalizeRelativePath } from './model-store'
import { normalizeTtsText } from './normalise-text'
import { SpeechProfile } from './profile'
import type { CodecMeta, PreparedText, TtsManifest, TtsMeta, VoicePreset } from './records'
import { createSynthesisInputs, resetLocalCachedState, type SynthesisInputs } from './synthesis-inputs'
import { postTokenizerSandboxRequest } from './tokenizer-requests'

/** What the model's own files tell of it. */
interface ModelDescription {
  /**
   * Paths inside these files are relative to the file that names them, which is why each one is
   * kept with its folder.
   */
  manifest: TtsManifest
  manifestFolder: string
  tts: TtsMeta
  ttsFolder: string
  codec: CodecMeta
  codecFolder: string
}

interface SpeechSessions {
  prefill: InferenceModel
  decode: InferenceModel
  codecDecode: InferenceModel
  codecEncode: InferenceModel
  /**
   * The optional sessions exist only when the model's metadata names a file for them, so users
   * must check before running one.
   */
  localGreedyFrame?: InferenceModel
  localFixedSampledFrame?: InferenceModel
  localCachedStep?: InferenceModel
  localDecoder?: InferenceModel
  codecDecodeStep?: InferenceModel
}

/** All that a synthesis needs, loaded. */
export interface SpeechModels {
  manifest: TtsManifest
  codec: CodecMeta
  sessions: SpeechSessions
  inputs: SynthesisInputs
  codecStream: CodecStreamingDecodeSession | null
  Tensor: InferenceRuntime['Tensor']
  profile: SpeechProfile
  log(message: string): void
}

const MANIFEST = 'browser_poc_manifest.json'
/**
 * Tried in this order: the chosen folder itself first, then the known subfolders.
 */
const MANIFEST_CANDIDATE_RELATIVE_PATHS = [
  MANIFEST,
  `MOSS-TTS-Nano-100M-ONNX/${MANIFEST}`,
  `MOSS-TTS-Nano-ONNX-CPU/${MANIFEST}`,
]
const DEFAULT_THREADS = 4
const ORT_SESSION_OPTIONS = { executionProviders: ['wasm'], graphOptimizationLevel: 'all' } as const

/** The voice model on this device. It loads with the first need, and serves one caller at a time. */
export class BrowserOnnxTtsRuntime {
  readonly profile = new SpeechProfile()
  /**
   * This class only ever clears the flag; the code that runs the warm-up reads it from outside.
   */
  isWarmedUp = false
  private rootPath = ''
  private threadCount = 1
  private preparedKey = ''
  private assets: ModelAssets | null = null
  private description: ModelDescription | null = null
  /**
   * Fills up one session at a time, so a load that failed halfway goes on from the sessions
   * already made.
   */
  private sessions: Partial<SpeechSessions> = {}
  private models: SpeechModels | null = null
  /**
   * Null until the tokenizer has confirmed the load; afterwards it is the model key that each
   * encode request names.
   */
  private tokenizerKey: string | null = null
  private hasWarnedWetextUnavailable = false
  private readonly logger?: (message: string) => void
  private readonly assetReader: AssetReader

  constructor(options: { logger?: (message: string) => void; assetReader?: AssetReader } = {}) {
    this.logger = options.logger
    this.assetReader = options.assetReader ?? {}
  }

  log(message: string): void {
    this.logger?.(message)
  }

  /** What is loaded stays when neither the folder nor the threads changed. */
  configure(request: { modelPath: string; threadCount?: number | string }): void {
    const rootPath = normalizeLocalDirectoryPath(request.modelPath)
    // Left out gives 4, '8' gives 8, and text without a number, 0 or a negative number gives 1.
    const threadCount = Math.max(1, Number.parseInt(String(request.threadCount ?? DEFAULT_THREADS), 10) || 1)
    const key = `${rootPath}::${threadCount}`
    // The early return needs a completed synthesis load. Until `models` is set, the same key also
    // starts afresh, which includes an encoder that was loaded alone.
    if (this.models && key === this.preparedKey) return
    this.rootPath = rootPath
    this.threadCount = threadCount
    this.preparedKey = key
    this.assets = new ModelAssets(rootPath, this.assetReader)
    // All that was derived from the old folder or thread count goes together; keeping one part
    // would mix two models.
    this.description = null
    this.sessions = {}
    this.models = null
    this.tokenizerKey = null
    this.isWarmedUp = false
    this.hasWarnedWetextUnavailable = false
  }

  async ensureManifestLoaded(): Promise<ModelDescription> {
    if (this.description) return this.description
    const assets = this.requireAssets()
    this.log(`Reading ${MANIFEST}`)
    const { path, data: manifest } = await this.readFirstAvailableJsonAsset<TtsManifest>(
      MANIFEST_CANDIDATE_RELATIVE_PATHS,
    )
    const manifestFolder = folderOf(path)
    const ttsPath = join(manifestFolder, manifest.model_files.tts_meta)
    const codecPath = join(manifestFolder, manifest.model_files.codec_meta)
    // Assigned only after both metadata files were read, so a failed read leaves the field null
    // and the next call tries again.
    this.description = {
      manifest,
      manifestFolder,
      tts: await assets.readJson<TtsMeta>(ttsPath),
      ttsFolder: folderOf(ttsPath),
      codec: await assets.readJson<CodecMeta>(codecPath),
      codecFolder: folderOf(codecPath),
    }
    if (path !== MANIFEST) this.log(`Manifest resolved: ${path}`)
    const { builtin_voices: voices = [], text_samples: samples = [] } = manifest
    this.log(`Manifest ready: builtinVoices=${voices.length} textSamples=${samples.length}`)
    return this.description
  }

  /** Loads the models one after the other: at most one file's bytes are on their way at a time. */
  async ensureSynthesisLoaded(): Promise<SpeechModels> {
    if (this.models) return this.models
    const { manifest, tts, codec } = await this.ensureManifestLoaded()
    // Comes before the sessions because it also sets the thread count they will run with.
    const { Tensor, env } = await this.loadRuntime()
    this.log(
      `ORT web=${env.versions.web ?? 'unknown'} threads=${env.wasm.numThreads} crossOriginIsolated=${globalThis.crossOriginIsolated}`,
    )
    const { files } = tts
    // The awaits inside the literal run in the order written, and each finished session is also
    // stored in `this.sessions`.
    const sessions: SpeechSessions = {
      prefill: await this.ensureSession('prefill', 'tts', files.prefill),
      decode: await this.ensureSession('decode', 'tts', files.decode_step),
      codecDecode: await this.ensureSession('codecDecode', 'codec', codec.files.decode_full),
      codecEncode: await this.ensureSession('codecEncode', 'codec', codec.files.encode),
    }
    // The local decoder is loaded only when there is no cached step, so a model that has both does
    // not spend memory on the former.
    const optional = [
      ['localGreedyFrame', 'tts', files.local_greedy_frame],
      ['localFixedSampledFrame', 'tts', files.local_fixed_sampled_frame],
      ['localCachedStep', 'tts', files.local_cached_step],
      ['localDecoder', 'tts', files.local_cached_step ? undefined : files.local_decoder],
      ['codecDecodeStep', 'codec', codec.files.decode_step],
    ] as const
    for (const [key, part, file] of optional) {
      // A model without this file simply leaves the key undefined.
      if (file) sessions[key] = await this.ensureSession(key, part, file)
    }
    const inputs = createSynthesisInputs(Tensor, manifest, tts)
    resetLocalCachedState(inputs)
    // Streaming needs both the metadata and the step model; with either one missing `codecStream`
    // is null.
    const stream = codec.streaming_decode && sessions.codecDecodeStep
    const { profile } = this
    // Set last, as this field marks the load as complete for both `configure` and later calls.
    this.models = {
      manifest,
      codec,
      sessions,
      inputs,
      Tensor,
      profile,
      codecStream: stream ? new CodecStreamingDecodeSession(Tensor, stream, codec, profile) : null,
      log: (message) => this.log(message),
    }
    return this.models
  }

  /** Alone, to learn a voice from a recording. */
  async ensureCodecEncodeLoaded(): Promise<{ encoder: InferenceModel; codec: CodecMeta }> {
    const { codec } = await this.ensureManifestLoaded()
    // The session lands in the shared store, so a later `ensureSynthesisLoaded` takes it over
    // instead of loading it twice.
    return { encoder: await this.ensureSession('codecEncode', 'codec', codec.files.encode), codec }
  }

  async ensureTokenizerLoaded(): Promise<void> {
    const { manifest, manifestFolder } = await this.ensureManifestLoaded()
    if (this.tokenizerKey) return
    const path = join(manifestFolder, manifest.model_files.tokenizer_model ?? 'tokenizer.model')
    // The request carries the model as a string, hence base64.
    const tokenizerBase64 = encodeBase64(await this.requireAssets().readBuffer(path))
    // The folder is part of the key because the tokenizer's context keeps loaded models by key and
    // would otherwise return one from another folder with the same relative path.
    const modelKey = `${this.rootPath}::${path}`
    await postTokenizerSandboxRequest({ action: 'loadTokenizer', modelKey, tokenizerBase64 })
    // Kept only after the answer, so a failed load is tried again at the next need.
    this.tokenizerKey = modelKey
    this.log(`Tokenizer loaded via sandbox: ${path}`)
  }

  async encodeText(text: string): Promise<number[]> {
    // The measured time includes loading the tokenizer when this is the first text.
    return this.profile.measure('text.encode_text', async () => {
      await this.ensureTokenizerLoaded()
      return this.requestTokens(text)
    })
  }

  /** Needs the tokenizer, and does not load it. */
  async countTextTokens(text: string): Promise<number> {
    return (await this.requestTokens(text)).length
  }

  /** Empty until the model's manifest was read. */
  listBuiltinVoices(): readonly VoicePreset[] {
    return this.description?.manifest.builtin_voices ?? []
  }

  /** The text as it will be spoken. */
  prepareSynthesisText(
    rawText: string,
    { enableNormalizeTtsText = true, enableWeTextProcessing = true } = {},
  ): PreparedText {
    const startedAt = this.profile.start()
    const stages: string[] = []
    const warnings: string[] = []
    if (enableWeTextProcessing) {
      // The log line appears once for each configuration, while the warning and the stage go into
      // every result that asked for it.
      if (!this.hasWarnedWetextUnavailable) {
        this.log('WeTextProcessing is not available in browser_onnx yet; using robust normalization only.')
      }
      this.hasWarnedWetextUnavailable = true
      warnings.push('WeTextProcessing requested but not available in browser_onnx.')
      stages.push('wetext_unavailable')
    }
    // Without normalisation the text passes unchanged, and `changed` is false below.
    const text = enableNormalizeTtsText ? normalizeTtsText(rawText) : rawText
    if (enableNormalizeTtsText) stages.push('robust')
    if (text !== rawText) {
      this.log(`Robust text normalization applied chars_before=${rawText.length} chars_after=${text.length}`)
    }
    this.profile.finish('text.prepare_synthesis_text', startedAt)
    // By default `normalizationMethod` is 'wetext_unavailable+robust'; with both options off there
    // are no stages and it is 'none'.
    return {
      rawText,
      text,
      changed: text !== rawText,
      normalizationOptions: { enableNormalizeTtsText, enableWeTextProcessing },
      wetextRequested: enableWeTextProcessing,
      wetextAvailable: false,
      wetextApplied: false,
      normalizeTtsTextApplied: enableNormalizeTtsText,
      normalizationStages: stages,
      normalizationMethod: stages.join('+') || 'none',
      warnings,
    }
  }

  /** Further threads need memory that the page shares with them. */
  getEffectiveThreadCount(): number {
    if (!globalThis.crossOriginIsolated) return 1
    // Never more than the device reports: 4 wanted on 2 cores gives 2. When the browser reports
    // nothing, the limit is 4.
    return Math.max(1, Math.min(this.threadCount, navigator.hardwareConcurrency || DEFAULT_THREADS))
  }

  private requireAssets(): ModelAssets {
    if (!this.assets) throw new Error('Browser ONNX model path is not configured.')
    return this.assets
  }

  private async requestTokens(text: string): Promise<number[]> {
    if (!this.tokenizerKey) throw new Error('Tokenizer is not loaded.')
    const request = { action: 'encodeText', modelKey: this.tokenizerKey, text } as const
    // The cast rests on the protocol: `encodeText` is answered with ids, and `true` comes only for
    // a load.
    return (await postTokenizerSandboxRequest(request)) as number[]
  }

  private async readFirstAvailableJsonAsset<Content>(
    paths: readonly string[],
  ): Promise<{ path: string; data: Content }> {
    // When no candidate can be read, the error of the last one is thrown; the earlier ones are
    // overwritten.
    let failure: unknown
    for (const path of paths) {
      try {
        return { path, data: await this.requireAssets().readJson<Content>(path) }
      } catch (error) {
        failure = error
      }
    }
    throw failure
  }

  private async loadRuntime(): Promise<InferenceRuntime> {
    const runtime = await loadInferenceRuntime()
    // Set on each call before a session is made, because ONNX Runtime Web reads it when it starts
    // its WebAssembly backend.
    runtime.env.wasm.numThreads = this.getEffectiveThreadCount()
    return runtime
  }

  private async ensureSession(
    key: keyof SpeechSessions,
    part: 'tts' | 'codec',
    file: string,
  ): Promise<InferenceModel> {
    const description = await this.ensureManifestLoaded()
    // `part` picks the folder here and the metadata below, so a file is looked up beside the
    // description that names it.
    const folder = description[`${part}Folder`]
    const path = join(folder, file)
    const known = this.sessions[key]
    if (known) return known
    await this.loadRuntime()
    this.log(`Creating ORT session: ${path}`)
    // Keyed by the model file's name as the metadata writes it. An empty list makes
    // `createOrtSession` try a name of its own.
    const data = description[part].external_data_files?.[file] ?? []
    const session = await this.createOrtSession(
      path,
      data.map((name) => join(folder, name)),
    )
    // Stored only once it was created, so a failure leaves no half-made entry behind.
    this.sessions[key] = session
    this.log(`ORT session ready: ${path}`)
    return session
  }

  /** The weights lie in files beside the model; one that is missing is left out. */
  private async createOrtSession(path: string, dataPaths: readonly string[]): Promise<InferenceModel> {
    const assets = this.requireAssets()
    const model = await assets.readBuffer(path)
    this.log(`Loaded model bytes: ${path} (${formatByteCount(model.length)})`)
    // Used when the metadata lists no data files: 'a/model.onnx' leads to 'a/model.data', and any
    // other ending leads to none.
    const besides = /\.onnx$/i.test(path) ? [path.replace(/\.onnx$/i, '.data')] : []
    const externalData: { path: string; data: Uint8Array }[] = []
    // The set keeps a file that is listed twice from being read and passed on twice.
    for (const dataPath of new Set(dataPaths.length > 0 ? dataPaths : besides)) {
      try {
        const data = await assets.readBuffer(dataPath)
        // Only the file name is passed, since the model refers to its weights relative to itself
        // and not to the root folder.
        externalData.push({ path: dataPath.slice(dataPath.lastIndexOf('/') + 1), data })
        this.log(`Loaded external data bytes: ${dataPath} (${formatByteCount(data.length)})`)
      } catch {
        this.log(`External data sidecar not used: ${dataPath}`)
      }
    }
    // The key is left out altogether when no data file was found, as for a model that holds its
    // weights itself.
    return createInferenceModel(model, {
      ...ORT_SESSION_OPTIONS,
      ...(externalData.length > 0 && { externalData }),
    })
  }
}

function folderOf(path: string): string {
  // 'a/b.json' gives 'a'. A path without a slash gives an empty folder, because -1 is raised to 0.
  return path.slice(0, Math.max(0, path.lastIndexOf('/')))
}

function join(folder: string, path: string): string {
  // With an empty folder the joined path starts with a slash, so it has to pass through the
  // normalisation.
  return normalizeRelativePath(`${folder}/${path}`)
}

function formatByteCount(bytes: number): string {
  // 512 gives '512 B', 1536 gives '1.5 KiB' and 5242880 gives '5.0 MiB'; larger sizes stay in MiB.
  if (bytes < 1024) return `${bytes} B`
  const kibibytes = bytes / 1024
  return kibibytes < 1024 ? `${kibibytes.toFixed(1)} KiB` : `${(kibibytes / 1024).toFixed(1)} MiB`
}
