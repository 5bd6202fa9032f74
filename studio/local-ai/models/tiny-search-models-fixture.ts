/*
 * Puts tiny networks and tokenizers in the verified cache for each model of the catalogue, and
 * builds the files of a further model that compares two pictures. All of them share one
 * vocabulary, `TOKENS`, in which the position of a token is its id. Embeddings are one-hot vectors
 * over these ids, so matches and generated words follow from simple matrix products. Reordering
 * the vocabulary therefore changes what the networks answer.
 */
import type { LocalModelId } from '../records'
import { LOCAL_MODELS, modelFileAddress, PICTURE_WEIGHTS } from './catalogue'
import { encodeOnnxModel, OnnxElement, type OnnxValue } from './onnx-format'
import { openVerifiedModels, verifiedHeaders } from './verified-cache'

/**
 * The colours must stay at 2, 3 and 4, in the order of the picture's channels, because `clipModel`
 * counts on it. `[PAD]` must stay at 0, the `pad_token_id` of `ENDING`.
 */
const WORDS = ['[PAD]', '[UNK]', 'red', 'green', 'blue', 'a', 'dog', 'ball']
/**
 * One single token of the vocabulary, line breaks included, so the decoder writes the whole
 * description in one step.
 */
const DESCRIPTION = 'shotType: Close Up\nsubjects: [a red ball]\naction: Rolling\nsetting: null'
/**
 * The first three are markers; the rest are the words of the question in the chat templates.
 * `frame` has to stay last, since `nextWords` answers a token with the one after it, and the
 * description follows there.
 */
const SPECIAL = ['<image>', '<|image_start|>', '<|image_end|>', 'Describe', 'the', 'frame']
const TOKENS = [...WORDS, ...SPECIAL, DESCRIPTION, '<end>']
const CLIP_SIDE = 16
const IMAGE_TOKEN = TOKENS.indexOf('<image>')
const ENDING = { eos_token_id: TOKENS.length - 1, bos_token_id: 0, pad_token_id: 0 }
/**
 * Has to agree with the cache tensors in `nextWords`: layer 0 alone, one head, and one value for
 * each position.
 */
const ONE_LAYER = {
  layer_types: ['full_attention'],
  num_hidden_layers: 1,
  num_attention_heads: 1,
  num_key_value_heads: 1,
  hidden_size: 1,
  head_dim: 1,
}
const EMBEDDED = { name: 'inputs_embeds', shape: ['batch', 'length', TOKENS.length] }
const IDS = { name: 'input_ids', shape: ['batch', 'length'], element: OnnxElement.int64 }

/**
 * For tests: models of a few bytes in the place of the published ones, with which `red` finds red pictures and every
 * picture shows a red ball.
 */
export async function storeTinySearchModels(): Promise<void> {
  const contents: Record<LocalModelId, Record<string, object | string | Uint8Array<ArrayBuffer>>> = {
    minilm: sentenceModel(),
    clip: clipModel(),
    lfm: sceneModel(),
  }
  const cache = await openVerifiedModels()
  for (const model of LOCAL_MODELS) {
    for (const file of model.files) {
      // A file of the catalogue without content here is stored as `{}`, so that no file is missing
      // and the model counts as ready.
      const content = contents[model.id][file.path] ?? {}
      const isWritten = content instanceof Uint8Array || typeof content === 'string'
      const body = new Blob([isWritten ? (content as BlobPart) : JSON.stringify(content)])
      // Must come before the headers are made: they record `file.bytes`, and `isVerified` later
      // compares them with the same entry. The catalogue keeps the new size afterwards; the digest
      // stays as it was and is not compared with the content.
      Object.assign(file, { bytes: body.size })
      const headers = verifiedHeaders(file, null)
      await cache.put(modelFileAddress(model, file.path), new Response(body, { headers }))
    }
  }
}

function sentenceModel() {
  return {
    'config.json': { model_type: 'bert', architectures: ['BertModel'] },
    ...tokenizerFiles('BertTokenizer'),
    'onnx/model_quantized.onnx': encodeOnnxModel({
      inputs: [IDS],
      outputs: [{ name: 'last_hidden_state', shape: ['batch', 'length', 384] }],
      weights: [wordVectors(384)],
      nodes: [{ op: 'Gather', inputs: ['words', 'input_ids'], output: 'last_hidden_state' }],
    }),
  }
}

/**
 * Texts and pictures meet in one space of 512 values. The text `red` becomes a vector with 1 at
 * position 2; a purely red picture has the channel means 1, 0, 0, which the `colors` matrix turns
 * into the same vector. `a red ball` has a third each at 2, 5 and 7, so it still leans towards red
 * pictures.
 */
function clipModel() {
  const mean = (input: string, output: string, axes: number[]) => {
    return { op: 'ReduceMean', inputs: [input], output, attributes: { axes, keepdims: 0 } }
  }
  // A matrix of 3 rows, one for each channel, with a single 1 in column 2 + row: the entries 2,
  // 515 and 1028 of the flat list.
  const colors = Array.from({ length: 3 * 512 }, (_, at) => (at % 512 === 2 + Math.floor(at / 512) ? 1 : 0))
  return {
    'config.json': { model_type: 'clip', architectures: ['CLIPModel'] },
    'preprocessor_config.json': {
      image_processor_type: 'CLIPImageProcessor',
      do_normalize: false,
      do_rescale: true,
      do_resize: true,
      size: { shortest_edge: CLIP_SIDE },
      do_center_crop: true,
      crop_size: CLIP_SIDE,
    },
    ...tokenizerFiles('CLIPTokenizer'),
    'onnx/text_model_quantized.onnx': encodeOnnxModel({
      inputs: [IDS],
      outputs: [{ name: 'text_embeds', shape: ['batch', 512] }],
      weights: [wordVectors(512)],
      nodes: [
        { op: 'Gather', inputs: ['words', 'input_ids'], output: 'read' },
        mean('read', 'text_embeds', [1]),
      ],
    }),
    'onnx/vision_model_quantized.onnx': encodeOnnxModel({
      inputs: [{ name: 'pixel_values', shape: ['batch', 3, CLIP_SIDE, CLIP_SIDE] }],
      outputs: [{ name: 'image_embeds', shape: ['batch', 512] }],
      weights: [{ name: 'colors', shape: [3, 512], values: colors }],
      nodes: [
        mean('pixel_values', 'color', [2, 3]),
        { op: 'MatMul', inputs: ['color', 'colors'], output: 'image_embeds' },
      ],
    }),
  }
}

function sceneModel() {
  // The minimum and maximum of one image token hold a picture to the single row of features that
  // `blankPictures(1)` yields below.
  const processor = {
    image_processor_type: 'Lfm2VlImageProcessor',
    processor_class: 'Lfm2VlProcessor',
    encoder_patch_size: 16,
    downsample_factor: 2,
    min_image_tokens: 1,
    max_image_tokens: 1,
    do_image_splitting: false,
    do_resize: false,
    do_normalize: false,
    do_rescale: true,
  }
  return {
    'config.json': {
      model_type: 'lfm2_vl',
      architectures: ['Lfm2VlForConditionalGeneration'],
      image_token_id: IMAGE_TOKEN,
      text_config: { model_type: 'lfm2', ...ONE_LAYER },
    },
    'generation_config.json': ENDING,
    'preprocessor_config.json': processor,
    'processor_config.json': processor,
    'chat_template.jinja': '<image>Describe the frame',
    ...tokenizerFiles('PreTrainedTokenizerFast'),
    'onnx/embed_tokens_fp16.onnx': wordEmbedder(),
    [`onnx/vision_encoder_${PICTURE_WEIGHTS}.onnx`]: blankPictures(1, [
      { name: 'pixel_values', shape: ['tiles', 'patches', 'values'] },
    ]),
    'onnx/decoder_model_merged_q4.onnx': nextWords(),
  }
}

/** For tests: the files of a model that compares two pictures of 320 × 180, and sees the red ball too. */
export function tinyBeforeAfterModel(): Record<string, object | string> {
  // The embedder gives this tensor out as a second copy of the embeddings, and the decoder
  // declares it as an input without reading it.
  const layers = { name: 'per_layer_inputs', shape: ['batch', 'length', TOKENS.length] }
  const { 'tokenizer_config.json': words, ...tokenizer } = tokenizerFiles('PreTrainedTokenizerFast')
  const [image_token, boi_token, eoi_token] = SPECIAL
  // The vision network yields 132 rows whatever it is given, so these files suit only the number
  // and size of pictures named above.
  return {
    'config.json': {
      model_type: 'gemma4',
      architectures: ['Gemma4ForConditionalGeneration'],
      image_token_id: IMAGE_TOKEN,
      text_config: { model_type: 'gemma4_text', ...ONE_LAYER },
    },
    'generation_config.json': ENDING,
    'preprocessor_config.json': { processor_class: 'Gemma4Processor' },
    'processor_config.json': { image_processor: {} },
    'chat_template.jinja': '<image>Describe the frame',
    ...tokenizer,
    'tokenizer_config.json': { ...words, image_token, boi_token, eoi_token },
    'onnx/embed_tokens_q4f16.onnx': wordEmbedder(layers),
    'onnx/audio_encoder_q4f16.onnx': blankPictures(1, [{ name: 'input_features', shape: ['length'] }]),
    'onnx/vision_encoder_q4f16.onnx': blankPictures(132, [
      { name: 'pixel_values', shape: ['pictures', 'patches', 768] },
      { name: 'pixel_position_ids', shape: ['pictures', 'patches', 2], element: OnnxElement.int64 },
    ]),
    'onnx/decoder_model_merged_q4f16.onnx': nextWords(layers),
  }
}

/**
 * Gathers rows of an identity matrix: with 16 tokens its ones lie at 0, 17, 34 and so on, and id 2
 * becomes a vector with 1 at position 2. Each of `copies` receives the same values under its own
 * name.
 */
function wordEmbedder(...copies: OnnxValue[]) {
  const count = TOKENS.length
  const identity = Array.from({ length: count * count }, (_, at) => (at % (count + 1) === 0 ? 1 : 0))
  return encodeOnnxModel({
    inputs: [IDS],
    outputs: [EMBEDDED, ...copies],
    weights: [{ name: 'identity', shape: [count, count], values: identity }],
    nodes: [
      { op: 'Gather', inputs: ['identity', 'input_ids'], output: EMBEDDED.name },
      ...copies.map(({ name }) => ({ op: 'Identity', inputs: [EMBEDDED.name], output: name })),
    ],
  })
}

/**
 * The inputs are declared so that callers can feed them, but the output is a constant of zeros.
 * What a picture shows thus never reaches the decoder.
 */
function blankPictures(features: number, inputs: readonly OnnxValue[]) {
  const shape = [features, TOKENS.length]
  return encodeOnnxModel({
    inputs,
    outputs: [{ name: 'image_features', shape }],
    weights: [{ name: 'blank', shape, values: new Array(features * TOKENS.length).fill(0) }],
    nodes: [{ op: 'Identity', inputs: ['blank'], output: 'image_features' }],
  })
}

/** After the last word of the question comes the description, then the end. */
function nextWords(...unused: OnnxValue[]) {
  // Row by row, the score 9 stands in the column of the following id. `frame` is 13, so it leads
  // to the description at 14, that to `<end>` at 15, and the last row points to itself instead of
  // past the edge.
  const count = TOKENS.length
  const next = Array.from({ length: count * count }, (_, at) =>
    at % count === Math.min(count - 1, Math.floor(at / count) + 1) ? 9 : 0,
  )
  // The logits don't depend on the cache, but its length has to grow with the tokens seen. The
  // means of shape batch × length × 1 gain an axis at 1 and are appended along axis 2, so a past
  // of 5 and one new token give 6.
  const cache = { shape: ['batch', 1, 'past', 1] }
  return encodeOnnxModel({
    inputs: [
      EMBEDDED,
      ...unused,
      { name: 'past_key_values.0.key', ...cache },
      { name: 'past_key_values.0.value', ...cache },
    ],
    outputs: [
      { name: 'logits', shape: ['batch', 'length', count] },
      { name: 'present.0.key', ...cache },
      { name: 'present.0.value', ...cache },
    ],
    weights: [
      { name: 'next', shape: [count, count], values: next },
      { name: 'one', shape: [1], values: [1] },
    ],
    nodes: [
      { op: 'MatMul', inputs: [EMBEDDED.name, 'next'], output: 'logits' },
      { op: 'ReduceMean', inputs: [EMBEDDED.name], output: 'means', attributes: { axes: [2], keepdims: 1 } },
      { op: 'Cast', inputs: ['one'], output: 'axis', attributes: { to: OnnxElement.int64 } },
      { op: 'Unsqueeze', inputs: ['means', 'axis'], output: 'seen' },
      ...['key', 'value'].map((part) => ({
        op: 'Concat',
        inputs: [`past_key_values.0.${part}`, 'seen'],
        output: `present.0.${part}`,
        attributes: { axis: 2 },
      })),
    ],
  })
}

function tokenizerFiles(tokenizerClass: string) {
  // The pre-tokenizer would split these at brackets and spaces, so they are matched whole before
  // it runs. The description alone is not special, which keeps it in decoded text when special
  // tokens are skipped.
  const added = [...SPECIAL.slice(0, 3), '[PAD]', '[UNK]', '<end>', DESCRIPTION]
  return {
    'tokenizer.json': {
      version: '1.0',
      added_tokens: added.map((content) => ({
        id: TOKENS.indexOf(content),
        content,
        special: content !== DESCRIPTION,
        single_word: false,
        lstrip: false,
        rstrip: false,
        normalized: false,
      })),
      normalizer: null,
      pre_tokenizer: { type: 'Whitespace' },
      post_processor: null,
      decoder: null,
      model: {
        type: 'WordPiece',
        unk_token: '[UNK]',
        continuing_subword_prefix: '##',
        max_input_chars_per_word: 100,
        vocab: Object.fromEntries(TOKENS.map((token, id) => [token, id])),
      },
    },
    'tokenizer_config.json': {
      tokenizer_class: tokenizerClass,
      pad_token: '[PAD]',
      unk_token: '[UNK]',
      eos_token: '<end>',
      model_max_length: 32,
    },
  }
}

/** Each word goes its own way. */
function wordVectors(dimension: number) {
  // `dimension` must be at least the number of tokens, or the last ones would get vectors of
  // zeros.
  const values = TOKENS.flatMap((_, id) => Array.from({ length: dimension }, (_, at) => (at === id ? 1 : 0)))
  return { name: 'words', shape: [TOKENS.length, dimension], values }
}
