/*
 * Builds in memory the files of two tiny speech models whose answers come from tables instead of
 * sound. The encoders return zeros whatever they are given, and each decoder uses the token it is
 * fed as a row number, so the row holds what comes next. For Parakeet that table is `scores`; for
 * Whisper it is drawn from `STORY` by `nextWords`. A Whisper token's id is its place in `TOKENS`,
 * and the tokenizer, the settings and the decoder's tables all take it from there, so they stay in
 * step.
 */
import { encodeOnnxModel, OnnxElement, type OnnxNode } from '../models/onnx-format'

/**
 * Keyed by the path within the model's folder. JSON files are left as objects, so whoever stores
 * them has to serialise them.
 */
type ModelFiles = Record<string, object | string | Uint8Array<ArrayBuffer>>

/**
 * The encoder's frames for a window of 30 seconds, so one frame is 30 / 1500 = 0.02 seconds.
 */
const SOUND_FRAMES = 1500
/**
 * `Ġ` is how byte-level tokenizers write a leading space, so these decode to “ harbour” and “
 * lights”.
 */
const WORDS = ['Ġharbour', 'Ġlights']
/**
 * The tokenizer file flags these as special, but not the times. `<|notimestamps|>` has to stay
 * last, because Whisper decoding takes the id after it for the first time.
 */
const MARKS = [
  ...['<|endoftext|>', '<|startoftranscript|>', '<|en|>', '<|de|>'],
  ...['<|translate|>', '<|transcribe|>', '<|notimestamps|>'],
]
/**
 * Both ends are included, hence the one more: 0 gives `<|0.00|>`, 1 gives `<|0.02|>`, 50 gives
 * `<|1.00|>` and 1500 gives `<|30.00|>`.
 */
const TIMES = Array.from({ length: SOUND_FRAMES + 1 }, (_, at) => `<|${(at / 50).toFixed(2)}|>`)
/**
 * The order sets the ids: words are 0 and 1, marks 2 to 8, times 9 to 1509. `<|1.00|>` is
 * therefore 9 + 50 = 59.
 */
const TOKENS = [...WORDS, ...MARKS, ...TIMES]
/**
 * A token that is not in the list gives -1 without an error, so a misspelt name would end up in
 * the files.
 */
const idOf = (token: string) => TOKENS.indexOf(token)

/** What is written after each token, and the frame of the sound at which the token is heard. */
const STORY = [
  ['<|startoftranscript|>', '<|de|>', 0],
  ['<|en|>', '<|transcribe|>', 0],
  ['<|de|>', '<|transcribe|>', 0],
  ['<|transcribe|>', '<|0.00|>', 0],
  ['<|0.00|>', 'Ġharbour', 0],
  ['Ġharbour', 'Ġlights', 20],
  ['Ġlights', '<|1.00|>', 40],
] as const

/**
 * For tests: the files of a model that finds the same two words in every sound. It takes what the published one does, and
 * refuses the rest.
 */
export function tinyParakeet(): ModelFiles {
  const features = { name: 'features', shape: ['batch', 128, 'frames'] }
  const lengthOf = (name: string) => ({ name, shape: ['batch'], element: OnnxElement.int64 })
  // Both states leave the decoder as they came in; the last token alone decides what follows.
  const states = { shape: [2, 'batch', 640] }
  // A token's id is its place here, and also its row in `scores`. The blank is the last, with id
  // 3.
  const vocabulary = ['<unk>', '▁harbour', '▁lights', '<blk>']
  // Each row of `scores` has four columns for the next token and then five for how many frames to
  // move on, 0 to 4. From the blank: “harbour” at frame 0 moves on 2, “lights” at frame 2 moves on
  // 4, and the blank at frame 6 moves on 4, which reaches the encoder's 10 frames exactly.
  const steps = 5
  // After the blank the first word, which lasts two frames, and so on to the end of the sound.
  const scores = [
    [0, 0, 0, 1, 0, 0, 0, 0, 1],
    [0, 0, 1, 0, 0, 0, 0, 0, 1],
    [0, 0, 0, 1, 0, 0, 0, 0, 1],
    [0, 1, 0, 0, 0, 0, 1, 0, 0],
  ]
  // The blank weights have a first side of 1, so these graphs serve a batch of one. The encoder
  // reads neither of its inputs and always reports ten frames. In the decoder, `Gather` turns
  // targets of [batch, tokens] into [batch, tokens, 9], and `Unsqueeze` at axis 1 adds the side
  // for frames that the output declares.
  return {
    'vocab.txt': vocabulary.map((token, id) => `${token} ${id}`).join('\n'),
    'nemo128.onnx': encodeOnnxModel({
      inputs: [{ name: 'waveforms', shape: ['batch', 'samples'] }, lengthOf('waveforms_lens')],
      outputs: [features, lengthOf('features_lens')],
      weights: [{ name: 'blank', shape: [1, 128, 80], values: new Array(128 * 80).fill(0) }],
      nodes: [
        { op: 'Identity', inputs: ['blank'], output: 'features' },
        { op: 'Identity', inputs: ['waveforms_lens'], output: 'features_lens' },
      ],
    }),
    'encoder-model.int8.onnx': encodeOnnxModel({
      inputs: [{ name: 'audio_signal', shape: features.shape }, lengthOf('length')],
      outputs: [{ name: 'outputs', shape: ['batch', 1024, 'frames'] }, lengthOf('encoded_lengths')],
      weights: [
        { name: 'blank', shape: [1, 1024, 10], values: new Array(10_240).fill(0) },
        { name: 'ten', shape: [1], values: [10] },
      ],
      nodes: [
        { op: 'Identity', inputs: ['blank'], output: 'outputs' },
        { op: 'Cast', inputs: ['ten'], output: 'encoded_lengths', attributes: { to: OnnxElement.int64 } },
      ],
    }),
    'decoder_joint-model.int8.onnx': encodeOnnxModel({
      inputs: [
        { name: 'encoder_outputs', shape: ['batch', 1024, 'frames'] },
        { name: 'targets', shape: ['batch', 'tokens'], element: OnnxElement.int32 },
        { name: 'target_length', shape: ['batch'], element: OnnxElement.int32 },
        { name: 'input_states_1', ...states },
        { name: 'input_states_2', ...states },
      ],
      outputs: [
        { name: 'outputs', shape: ['batch', 'frames', 'tokens', vocabulary.length + steps] },
        { name: 'prednet_lengths', shape: ['batch'], element: OnnxElement.int32 },
        { name: 'output_states_1', ...states },
        { name: 'output_states_2', ...states },
      ],
      weights: [
        { name: 'next', shape: [vocabulary.length, vocabulary.length + steps], values: scores.flat() },
        { name: 'one', shape: [1], values: [1] },
      ],
      nodes: [
        { op: 'Cast', inputs: ['one'], output: 'axis', attributes: { to: OnnxElement.int64 } },
        { op: 'Gather', inputs: ['next', 'targets'], output: 'scores' },
        { op: 'Unsqueeze', inputs: ['scores', 'axis'], output: 'outputs' },
        { op: 'Identity', inputs: ['target_length'], output: 'prednet_lengths' },
        { op: 'Identity', inputs: ['input_states_1'], output: 'output_states_1' },
        { op: 'Identity', inputs: ['input_states_2'], output: 'output_states_2' },
      ],
    }),
  }
}

/** For tests: the files of a model that hears the same two words in every sound, and takes them for German. */
export function tinyWhisper(): ModelFiles {
  // One layer, one head and a width of 1 must match the graph in `nextWords`, which has memory for
  // layer 0 only, shaped [batch, 1, past, 1].
  const sides = { hidden_size: 1, d_model: 1, encoder_layers: 1, decoder_layers: 1 }
  const end = idOf('<|endoftext|>')
  const start = idOf('<|startoftranscript|>')
  // Several numbers must agree with the graphs: `vocab_size` is the width of the logits, and
  // 480,000 samples at a hop of 160 make the 3000 frames that the encoder takes and halves to
  // 1500. The alignment head [0, 0] is the single head of `cross_attentions.0`. With no merges, a
  // word is found only because it stands whole in the vocabulary.
  return {
    'config.json': {
      model_type: 'whisper',
      architectures: ['WhisperForConditionalGeneration'],
      is_encoder_decoder: true,
      ...sides,
      encoder_attention_heads: 1,
      decoder_attention_heads: 1,
      max_source_positions: SOUND_FRAMES,
      vocab_size: TOKENS.length,
    },
    'generation_config.json': {
      eos_token_id: end,
      pad_token_id: end,
      bos_token_id: end,
      decoder_start_token_id: start,
      no_timestamps_token_id: idOf('<|notimestamps|>'),
      is_multilingual: true,
      lang_to_id: { '<|en|>': idOf('<|en|>'), '<|de|>': idOf('<|de|>') },
      task_to_id: { transcribe: idOf('<|transcribe|>'), translate: idOf('<|translate|>') },
      alignment_heads: [[0, 0]],
      max_initial_timestamp_index: 50,
      max_length: 448,
      return_timestamps: false,
    },
    'preprocessor_config.json': {
      feature_extractor_type: 'WhisperFeatureExtractor',
      processor_class: 'WhisperProcessor',
      ...{ feature_size: 80, sampling_rate: 16_000, n_fft: 400, hop_length: 160 },
      ...{ chunk_length: 30, n_samples: 480_000, nb_max_frames: 2 * SOUND_FRAMES },
    },
    'tokenizer.json': {
      version: '1.0',
      added_tokens: [...MARKS, ...TIMES].map((content) => ({
        id: idOf(content),
        content,
        special: MARKS.includes(content),
        ...{ single_word: false, lstrip: false, rstrip: false, normalized: false },
      })),
      normalizer: null,
      pre_tokenizer: { type: 'ByteLevel', add_prefix_space: false, trim_offsets: true },
      post_processor: null,
      decoder: { type: 'ByteLevel' },
      model: { type: 'BPE', vocab: Object.fromEntries(WORDS.map((word) => [word, idOf(word)])), merges: [] },
    },
    'tokenizer_config.json': { tokenizer_class: 'WhisperTokenizer', eos_token: '<|endoftext|>' },
    'onnx/encoder_model_quantized.onnx': encodeOnnxModel({
      inputs: [{ name: 'input_features', shape: ['batch', 80, 2 * SOUND_FRAMES] }],
      outputs: [{ name: 'last_hidden_state', shape: ['batch', SOUND_FRAMES, 1] }],
      weights: [{ name: 'blank', shape: [1, SOUND_FRAMES, 1], values: new Array(SOUND_FRAMES).fill(0) }],
      nodes: [{ op: 'Identity', inputs: ['blank'], output: 'last_hidden_state' }],
    }),
    'onnx/decoder_model_merged_quantized.onnx': nextWords(),
  }
}

/**
 * The decoder as a lookup. After `Ġharbour`, id 0, the table `next` gives 1, so `Ġlights` scores
 * 40 and all others 0, while the attention peaks at frame 20, which is 0.4 seconds.
 * `use_cache_branch` is declared but read by no node, since the result for a token does not depend
 * on those before it.
 */
function nextWords() {
  // One number for each token, in the order of the ids. The side of 1 lets a gathered [batch,
  // length, 1] be compared with the whole row of ids or frames at once.
  const column = (name: string, read: (token: string) => number) => ({
    name,
    shape: [TOKENS.length, 1],
    values: TOKENS.map(read),
  })
  // Undefined for tokens without an entry, such as `<|1.00|>` or `<|translate|>`: the end of the
  // text follows them, and their place is 1500, just past the last frame.
  const told = (token: string) => STORY.find(([from]) => from === token)
  const memory = ['decoder.key', 'decoder.value', 'encoder.key', 'encoder.value'] as const
  const memoryShape = ['batch', 1, 'past', 1]
  // The node that fills one part of the memory handed to the next step.
  const remember = (part: (typeof memory)[number]): OnnxNode => {
    const output = `present.0.${part}`
    // The encoder's part is made afresh from its output in each run: [batch, 1500, 1] becomes
    // [batch, 1, 1500, 1], whatever was passed in as the past.
    if (part.startsWith('encoder'))
      return { op: 'Unsqueeze', inputs: ['encoder_hidden_states', 'axis'], output }
    // Axis 2 counts the tokens, so a past of three and one new token give four. The length of this
    // memory tells how many tokens were taken.
    return { op: 'Concat', inputs: [`past_key_values.0.${part}`, 'seen'], output, attributes: { axis: 2 } }
  }
  // ONNX wants a node to come after those whose output it reads, so `axis` is cast first and
  // `following` comes before all that builds on it.
  return encodeOnnxModel({
    inputs: [
      { name: 'input_ids', shape: ['batch', 'length'], element: OnnxElement.int64 },
      { name: 'encoder_hidden_states', shape: ['batch', SOUND_FRAMES, 1] },
      ...memory.map((part) => ({ name: `past_key_values.0.${part}`, shape: memoryShape })),
      { name: 'use_cache_branch', shape: [1], element: OnnxElement.bool },
    ],
    outputs: [
      { name: 'logits', shape: ['batch', 'length', TOKENS.length] },
      ...memory.map((part) => ({ name: `present.0.${part}`, shape: memoryShape })),
      { name: 'cross_attentions.0', shape: ['batch', 1, 'length', SOUND_FRAMES] },
    ],
    weights: [
      column('next', (token) => idOf(told(token)?.[1] ?? '<|endoftext|>')),
      column('place', (token) => told(token)?.[2] ?? SOUND_FRAMES),
      { name: 'ids', shape: [TOKENS.length], values: TOKENS.map((_, id) => id) },
      { name: 'frames', shape: [SOUND_FRAMES], values: Array.from({ length: SOUND_FRAMES }, (_, at) => at) },
      { name: 'one', shape: [1], values: [1] },
      { name: 'sureness', shape: [1], values: [40] },
    ],
    nodes: [
      { op: 'Cast', inputs: ['one'], output: 'axis', attributes: { to: OnnxElement.int64 } },
      { op: 'Gather', inputs: ['next', 'input_ids'], output: 'following' },
      { op: 'Equal', inputs: ['following', 'ids'], output: 'isNext' },
      { op: 'Cast', inputs: ['isNext'], output: 'likely', attributes: { to: OnnxElement.float } },
      // Sure enough that all the times together are no likelier than a word.
      { op: 'Mul', inputs: ['likely', 'sureness'], output: 'logits' },
      { op: 'Unsqueeze', inputs: ['following', 'axis'], output: 'seen' },
      ...memory.map(remember),
      { op: 'Gather', inputs: ['place', 'input_ids'], output: 'heardAt' },
      { op: 'Sub', inputs: ['frames', 'heardAt'], output: 'apart' },
      { op: 'Abs', inputs: ['apart'], output: 'distance' },
      { op: 'Neg', inputs: ['distance'], output: 'nearness' },
      { op: 'Softmax', inputs: ['nearness'], output: 'attention' },
      { op: 'Unsqueeze', inputs: ['attention', 'axis'], output: 'cross_attentions.0' },
    ],
  })
}
