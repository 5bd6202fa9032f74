import type { LocalModelEntry, LocalModelFile } from '../records'

export const MODEL_HUB_ORIGIN = (import.meta.env?.VITE_MODEL_HUB_ORIGIN || 'https://huggingface.co').replace(
  /\/+$/,
  '',
)
/** Publishes the converted models. */
const CONVERSIONS_ACCOUNT = import.meta.env?.VITE_MODEL_ACCOUNT || 'Xenova'
/** SHA-256 of the weights, by `<repository name>/<path>`. */
const WEIGHT_DIGESTS: Record<string, string> = JSON.parse(import.meta.env?.VITE_MODEL_DIGESTS || '{}')

/** The models that describe and find footage, in the order in which they are downloaded. */
export const LOCAL_MODELS: readonly LocalModelEntry[] = [
  {
    id: 'lfm',
    label: 'Video understanding',
    purpose: 'Descriptions of sampled frames',
    repository: 'LiquidAI/LFM2.5-VL-450M-ONNX',
    revision: '95c283d4497a56477a83177079fa6b7121abb1b1',
    files: filesOf('LFM2.5-VL-450M-ONNX', {
      'config.json': 2_540,
      'generation_config.json': 131,
      'preprocessor_config.json': 732,
      'processor_config.json': 828,
      'tokenizer.json': 4_733_040,
      'tokenizer_config.json': 4_816,
      'chat_template.jinja': 3_836,
      'onnx/decoder_model_merged_q4.onnx': 171_898,
      'onnx/decoder_model_merged_q4.onnx_data': 481_030_144,
      'onnx/embed_tokens_fp16.onnx': 573,
      'onnx/embed_tokens_fp16.onnx_data': 134_217_728,
      'onnx/vision_encoder_fp16.onnx': 123_551,
      'onnx/vision_encoder_fp16.onnx_data': 188_469_760,
    }),
  },
  {
    id: 'clip',
    label: 'Visual search',
    purpose: 'Find related footage',
    repository: `${CONVERSIONS_ACCOUNT}/clip-vit-base-patch32`,
    revision: 'd15189d7028b43f1d3e65039190477f6af591c2a',
    files: filesOf('clip-vit-base-patch32', {
      'config.json': 4_524,
      'preprocessor_config.json': 520,
      'special_tokens_map.json': 472,
      'tokenizer.json': 2_224_119,
      'tokenizer_config.json': 775,
      'merges.txt': 524_619,
      'vocab.json': 862_328,
      'onnx/text_model_quantized.onnx': 64_504_507,
      'onnx/vision_model_quantized.onnx': 89_117_001,
    }),
  },
  {
    id: 'minilm',
    label: 'Text search',
    purpose: 'Find related descriptions',
    repository: `${CONVERSIONS_ACCOUNT}/all-MiniLM-L6-v2`,
    revision: '751bff37182d3f1213fa05d7196b954e230abad9',
    files: filesOf('all-MiniLM-L6-v2', {
      'config.json': 650,
      'special_tokens_map.json': 125,
      'tokenizer.json': 711_661,
      'tokenizer_config.json': 366,
      'vocab.txt': 231_508,
      'onnx/model_quantized.onnx': 22_972_370,
    }),
  },
]

export function modelSize({ files }: LocalModelEntry): number {
  return files.reduce((sum, { bytes }) => sum + bytes, 0)
}

/** Where the hub serves a file; it also keys the file on this device. */
export function modelFileAddress(
  { repository, revision }: Pick<LocalModelEntry, 'repository' | 'revision'>,
  path: string,
): string {
  return `${MODEL_HUB_ORIGIN}/${repository}/resolve/${revision}/${path}`
}

export function weightDigest(repositoryName: string, path: string): string | undefined {
  return WEIGHT_DIGESTS[`${repositoryName}/${path}`]
}

function filesOf(repositoryName: string, sizes: Record<string, number>): LocalModelFile[] {
  return Object.entries(sizes).map(([path, bytes]) => {
    const sha256 = weightDigest(repositoryName, path)
    return sha256 ? { path, bytes, sha256 } : { path, bytes }
  })
}
