/*
 * Runs synthesis, voice learning and the host page against tiny models whose output can be worked
 * out by hand. Most tests build a runtime that reads its files from memory and call the pipeline
 * directly; the last one stores the model and talks to an iframe by messages. Frame counts follow
 * the prompt: six fixed rows, the rows of the voice and the text tokens, so "a" in Anna's voice
 * gives 6 + 2 + 2 = 10.
 */
import { expect, it } from 'vitest'
import { encodeWav } from '@/base/wav'
import type { AudioChunk } from './records'
import { decodeReferenceAudio, encodeReferenceAudio } from './reference-voice'
import { openHostPage } from './speech-container'
import { storeTinyVoiceModel, TINY_RATE, tinyVoiceModel } from './tiny-voice-model-fixture'
import { CLIENT_SOURCE, type TtsAnswerMessage } from './tts-messages'
import { BrowserOnnxTtsRuntime } from './tts-runtime'
import { synthesizeVoiceClone, warmup } from './voice-clone-synthesis'

/**
 * The arguments choose which optional models the fixture contains. A path it lacks throws, so a
 * read of an unexpected file fails the test instead of passing as empty; the log lines are
 * collected for comparison.
 */
function createTinyRuntime(...models: Parameters<typeof tinyVoiceModel>) {
  const lines: string[] = []
  const files = tinyVoiceModel(...models)
  const read = async ({ relativePath }: { relativePath: string }) => {
    const content = files[relativePath]
    if (content === undefined) throw new Error(`No ${relativePath}`)
    return new Response(content)
  }
  const runtime = new BrowserOnnxTtsRuntime({
    logger: (line) => lines.push(line),
    assetReader: {
      readText: async (path) => (await read(path)).text(),
      readBuffer: async (path) => (await read(path)).arrayBuffer(),
    },
  })
  runtime.configure({ modelPath: 'C:\\models' })
  return { runtime, lines }
}

function soundOf(chunks: readonly AudioChunk[], channel: number): number[] {
  // Joins one channel over the chunks in tenths, so that float rounding does not matter: 0.1
  // becomes 1 and 0.2 becomes 2.
  return chunks.flatMap(({ chunkData }) =>
    Array.from(chunkData[channel]!, (sample) => Math.round(sample * 10)),
  )
}

const ALL_MODELS = ['local_greedy_frame', 'local_fixed_sampled_frame', 'local_cached_step'] as const

/** The last step of each decides that the speech ends. */
it.each([
  ['greedy', ALL_MODELS, 'local_greedy_frame_session', 11],
  ['fixed', ALL_MODELS, 'local_fixed_sampled_frame_session', 11],
  ['full', ALL_MODELS, 'local_cached_step_session', 31],
  ['greedy', [], 'local_decoder_session', 21],
])('generates the same frames in mode %s with %j', async (sampleMode, models, step, runs) => {
  const { runtime } = createTinyRuntime(models)
  // Comes before profiling is switched on, so that the runs of the warm-up are not counted below.
  await warmup(runtime)
  runtime.profile.setEnabled(true)
  const request = {
    text: 'a',
    voiceName: 'Anna',
    sampleMode,
    streaming: false,
    enableNormalizeTtsText: false,
  }
  const { textChunks, outputs } = await synthesizeVoiceClone(runtime, request)
  expect(textChunks).toEqual(['a'])
  expect(outputs).toMatchObject([{ frames: 10, chunks: [{ channels: 2, sampleRate: TINY_RATE }] }])
  expect(soundOf(outputs[0]!.chunks, 0)).toEqual(new Array(10).fill(1))
  expect(soundOf(outputs[0]!.chunks, 1)).toEqual(new Array(10).fill(2))
  const { timings, counters } = runtime.profile.snapshot()
  expect(counters['generation.generated_frames']).toBe(10)
  // Ten frames take one, two or three runs each, and one more run finds the end: 10 + 1 = 11, 2 ×
  // 10 + 1 = 21 and 3 × 10 + 1 = 31.
  expect(timings[`local_transformer.${step}`]?.count).toBe(runs)
})

it('streams the sound while the frames come, without a seam', async () => {
  const { runtime, lines } = createTinyRuntime()
  const heard: AudioChunk[] = []
  const onAudioChunk = (chunk: AudioChunk) => void heard.push(chunk)
  const request = { text: 'a', voiceName: 'anna', enableNormalizeTtsText: false, onAudioChunk }
  const { outputs } = await synthesizeVoiceClone(runtime, request)
  // The listener and the result get the same chunks, in the same order.
  expect(outputs).toEqual([{ frames: 10, chunks: heard }])
  // The samples climb by 1 from frame to frame, 0.1, 1.1 and so on to 9.1, so a frame that was
  // lost, repeated or decoded from a fresh state would show.
  expect(soundOf(heard, 0)).toEqual(Array.from({ length: 10 }, (_, frame) => 1 + 10 * frame))
  expect(lines).toContain('Manifest resolved: MOSS-TTS-Nano-100M-ONNX/browser_poc_manifest.json')
  expect(lines).toContain('Generation stopped at step 10 with token=7')
})

it('pauses between the pieces of a text, and starts none after a cancellation', async () => {
  const { runtime } = createTinyRuntime()
  const chunks: AudioChunk[] = []
  const request = {
    text: 'ab. c d e f g. hi. jk.',
    voiceName: 'anna',
    streaming: false,
    voiceCloneMaxTextTokens: 11,
    onAudioChunk: (chunk: AudioChunk) => void chunks.push(chunk),
    // Four chunks are the first piece, its pause, the second piece and its pause, as each piece
    // gives one chunk without streaming. The check before the third piece then ends the loop.
    isCancelled: () => chunks.length >= 4,
  }
  const { textChunks, outputs } = await synthesizeVoiceClone(runtime, request)
  // Lists the third piece too, though it is never spoken: the text is split before any sound is
  // made.
  expect(textChunks).toEqual(['Ab.', 'c d e f g.', 'hi. jk.'])
  expect(outputs.map(({ frames }) => frames > 0)).toEqual([true, false, true, false])
  const pauses = chunks.filter(({ isPause }) => isPause).map(({ chunkData }) => chunkData[1]!.length)
  // "Ab." has one word and gets the longer pause of 0.4 seconds; "c d e f g." has five and gets
  // 0.24.
  expect(pauses).toEqual([0.4 * TINY_RATE, 0.24 * TINY_RATE])
})

it('learns a voice from a recording and speaks in it', async () => {
  const { runtime } = createTinyRuntime()
  const samples = Float32Array.of(0.1, 0.2, 0.3)
  const sound = { sampleRate: TINY_RATE, numberOfChannels: 1, length: 3, duration: 3 / TINY_RATE }
  const { codec } = await runtime.ensureManifestLoaded()
  const recording = encodeWav({ ...sound, getChannelData: () => samples })
  const promptAudioCodes = await encodeReferenceAudio(runtime, await decodeReferenceAudio(recording, codec))
  // One frame for each sample, with the same code in both codebooks: 0.1 gives 1, 0.2 gives 2 and
  // 0.3 gives 3.
  expect(promptAudioCodes).toEqual([
    [1, 1],
    [2, 2],
    [3, 3],
  ])
  // With normalization off the text stays unchanged, which is the condition for using the given
  // token ids.
  const request = { text: 'a', enableNormalizeTtsText: false, preencodedTextTokenIds: [4, 5] }
  const { outputs } = await synthesizeVoiceClone(runtime, { ...request, promptAudioCodes })
  // Six fixed rows, three of the learnt voice and two text tokens.
  expect(outputs[0]?.frames).toBe(11)
  // An empty list of codes still wins over the preset, so naming a voice that exists does not
  // help.
  const silent = synthesizeVoiceClone(runtime, { ...request, promptAudioCodes: [], voiceName: 'anna' })
  await expect(silent).rejects.toThrow('Voice preset not found or empty: anna')
})

it('speaks on a page where a worker cannot', async () => {
  await storeTinyVoiceModel()
  const answers: TtsAnswerMessage[] = []
  const host = await openHostPage({ take: (answer) => answers.push(answer) })
  // The test server has every page of it load modules through this.
  const page = document.querySelector<HTMLIFrameElement>('iframe[src*="host.html"]')!.contentWindow!
  Object.assign(page, { __vitest_browser_runner__: { wrapDynamicImport: (load: () => unknown) => load() } })
  const ask = (requestId: string, message: object) =>
    host.post({ source: CLIENT_SOURCE, requestId, action: 'synthesize', ...message })
  // The action in the message replaces the default one. The three are posted without waiting, so
  // the answers also show that an unknown action does not stop the requests after it.
  ask('1', { action: 'stop' })
  ask('2', { text: 'hi', voiceName: 'anna' })
  ask('3', { action: 'dispose' })
  // Progress and other notices arrive in the same list and are left out.
  const responses = () => answers.filter(({ type }) => type === 'response')
  await expect.poll(() => responses().length).toBe(3)
  host.close()
  expect(responses()).toMatchObject([
    { requestId: '1', ok: false, error: { message: 'Unsupported host action: stop' } },
    { requestId: '2', ok: true, data: { textChunkCount: 1, audioChunks: [{ channels: 2, isPause: false }] } },
    { requestId: '3', ok: true, data: { status: 'disposed' } },
  ])
})
