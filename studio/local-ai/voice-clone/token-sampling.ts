/*
 * Turns the model's raw scores into token choices, either by taking the best score or by a random
 * draw. Both token samplers end in `sampleFromScores` when they draw: it divides by the
 * temperature, drops weak scores, turns the rest into probabilities and picks an index. The
 * assistant's choice is first narrowed to two scores, while audio scores first pass the repetition
 * penalty. Dropped scores become negative infinity instead of being removed, so an index keeps its
 * meaning through all steps. The settings come from `GenerationDefaults`, which
 * `resolveGenerationDefaults` merges with a request's wishes.
 */
import type { SpeechProfile } from './profile'
import type { GenerationDefaults, SampleMode, TtsManifest } from './records'

interface SamplingSettings {
  doSample: boolean
  temperature: number
  /** Keeps the best so many; 0 keeps all. */
  topK: number
  /** Keeps the smallest best set that is likelier than this; 0 and 1 keep all. */
  topP: number
}

/** The largest 32-bit float below 1. */
const LARGEST_RANDOM = 0.99999994

/** The first of the largest. */
export function argmax(values: ArrayLike<number>): number {
  // Stays 0 when the list is empty or holds nothing above negative infinity, so the result is an
  // index even then.
  let best = 0
  let highest = Number.NEGATIVE_INFINITY
  for (let index = 0; index < values.length; index++) {
    // The strict comparison keeps the first of equal scores, and NaN never wins because comparing
    // with it is false.
    if (values[index]! > highest) {
      highest = values[index]!
      best = index
    }
  }
  return best
}

function softmax(values: ArrayLike<number>): Float64Array {
  // With the highest score subtracted, the largest exponent is 0, so `Math.exp` cannot overflow.
  // Scores 2 and 1 give weights 1 and 0.368, hence about 0.731 and 0.269. A dropped score gets
  // weight 0, provided that at least one finite score is left.
  const highest = values[argmax(values)]!
  const weights = Float64Array.from(values, (value) => Math.exp(value - highest))
  const sum = weights.reduce((total, weight) => total + weight, 0)
  return weights.map((weight) => weight / sum)
}

/** Makes tokens that came before less likely; the scores themselves when there is nothing to do. */
export function applyRepetitionPenalty(
  scores: Float32Array,
  previous: ReadonlySet<number>,
  penalty: number,
  profile: SpeechProfile,
): Float32Array {
  const startedAt = profile.start()
  const isPenalised = previous.size > 0 && penalty !== 1
  // The copy keeps the caller's scores intact. Without a penalty the caller's own array comes
  // back, so the result must be treated as read-only.
  const penalised = isPenalised ? scores.slice() : scores
  if (isPenalised) {
    for (const token of previous) {
      // `in` on a typed array is a bounds check: a token beyond the scores is skipped.
      if (token in scores) penalised[token] = penalise(scores[token]!, penalty)
    }
  }
  profile.finish('sampling.audio.repetition_penalty', startedAt)
  return penalised
}

/** Without a copy. */
export function argmaxWithRepetitionPenalty(
  scores: Float32Array,
  previous: ReadonlySet<number>,
  penalty: number,
): number {
  if (previous.size === 0 || penalty === 1) return argmax(scores)
  let best = 0
  let highest = Number.NEGATIVE_INFINITY
  for (let token = 0; token < scores.length; token++) {
    // The penalty is worked out during the scan, which saves the array that
    // `applyRepetitionPenalty` would allocate for each token.
    const score = previous.has(token) ? penalise(scores[token]!, penalty) : scores[token]!
    if (score > highest) {
      highest = score
      best = token
    }
  }
  return best
}

/**
 * Returns a position in `scores`, which is a token id only when the scores cover the whole
 * vocabulary from 0.
 */
export function sampleFromScores(
  scores: Float32Array,
  { doSample, temperature, topK, topP }: SamplingSettings,
  profile: SpeechProfile,
  scope: string,
): number {
  const startedAt = profile.start()
  // Times one step under the caller's scope. A step that throws leaves no finished entry, as
  // `finish` comes after the work.
  const step = <Result>(name: string, work: () => Result): Result => {
    const stepStartedAt = profile.start()
    const result = work()
    profile.finish(`${scope}.${name}`, stepStartedAt)
    return result
  }
  const choose = () => {
    if (!doSample) return step('argmax', () => argmax(scores))
    // Written as a negation so that NaN is refused along with 0 and negative values. Greedy choice
    // has returned by now and ignores the temperature.
    if (!(temperature > 0)) throw new Error('temperature must be positive when doSample=true')
    // `map` makes a new array, so the two filters below can write into `kept` without touching the
    // caller's scores.
    const kept = step('temperature', () => scores.map((score) => score / temperature))
    step('top_k', () => keepBest(kept, topK))
    // Runs after top-k on purpose of the order: its probabilities are shared out among the scores
    // that top-k left, not among all.
    step('top_p', () => keepLikeliest(kept, topP))
    const probabilities = step('final_softmax', () => softmax(kept))
    // `??` lets index 0 through as a valid draw; only an undefined draw falls back to the best
    // kept score.
    return step('random_draw', () => drawIndex(probabilities) ?? argmax(kept))
  }
  const index = choose()
  profile.finish(`${scope}.total`, startedAt)
  return index
}

/** Decides whether another frame follows: the assistant's slot, or the end of the sound. */
export function sampleAssistantTextToken(
  textLogits: Float32Array,
  { tts_config: config }: TtsManifest,
  defaults: GenerationDefaults,
  profile: SpeechProfile,
): number {
  const startedAt = profile.start()
  // The order matters: the index drawn below is looked up here again, and on equal scores a greedy
  // choice takes the slot token because it comes first.
  const candidates = [config.audio_assistant_slot_token_id, config.audio_end_token_id] as const
  // `topK` is capped at the two candidates. A setting of 50 becomes 2 and keeps both, while 1
  // leaves just the better one.
  const settings = {
    doSample: defaults.do_sample,
    temperature: defaults.text_temperature,
    topK: Math.min(defaults.text_top_k, candidates.length),
    topP: defaults.text_top_p,
  }
  const scores = Float32Array.from(candidates, (token) => textLogits[token]!)
  const token = candidates[sampleFromScores(scores, settings, profile, 'sampling.assistant')]!
  profile.finish('sampling.assistant.wrapper', startedAt)
  return token
}

/** The token of one channel; `previous` are those of the same channel. */
export function sampleAudioToken(
  audioLogits: Float32Array,
  previous: ReadonlySet<number>,
  defaults: GenerationDefaults,
  profile: SpeechProfile,
): number {
  const startedAt = profile.start()
  const penalty = defaults.audio_repetition_penalty
  // `doSample` can be fixed here because these settings are used only in the branch where
  // `do_sample` is on.
  const settings = {
    doSample: true,
    temperature: defaults.audio_temperature,
    topK: defaults.audio_top_k,
    topP: defaults.audio_top_p,
  }
  // The greedy branch applies the same penalty without a copy, and shows up in the profile only
  // through the wrapper's time.
  const token = defaults.do_sample
    ? sampleFromScores(
        applyRepetitionPenalty(audioLogits, previous, penalty, profile),
        settings,
        profile,
        'sampling.audio',
      )
    : argmaxWithRepetitionPenalty(audioLogits, previous, penalty)
  profile.finish('sampling.audio.wrapper', startedAt)
  return token
}

export function normalizeSampleMode(mode: string | null | undefined, doSample = true): SampleMode {
  // Spaces around a mode are ignored, but case counts: ' full ' is accepted, while 'Full' falls
  // through to the choice by `doSample`.
  const name = (mode ?? '').trim()
  if (name === 'greedy' || name === 'fixed' || name === 'full') return name
  return doSample ? 'fixed' : 'greedy'
}

/** What a request asks for wins over the model's own settings; a mode wins over `doSample`. */
export function resolveGenerationDefaults(
  defaults: GenerationDefaults,
  options: { doSample?: boolean; sampleMode?: string } = {},
): GenerationDefaults & { sample_mode: SampleMode } {
  // Only an explicit false turns sampling off; a value missing on both sides counts as true.
  const doSample = (options.doSample ?? defaults.do_sample) !== false
  // With `doSample` false and `sampleMode` 'full' the result is 'full' with sampling on. An
  // unknown mode with `doSample` false ends as 'greedy'.
  const mode = options.sampleMode ?? (doSample ? defaults.sample_mode : 'greedy')
  const sampleMode = normalizeSampleMode(mode, doSample)
  // `do_sample` is derived from the final mode, so the two cannot contradict each other.
  return { ...defaults, sample_mode: sampleMode, do_sample: sampleMode !== 'greedy' }
}

/** At least 0 and below 1, also as a 32-bit float. */
export function drawClampedRandomU(): number {
  // The minimum comes before the rounding: a draw very close to 1 would otherwise round up to
  // exactly 1 as a 32-bit float.
  return Math.fround(Math.min(Math.random(), LARGEST_RANDOM))
}

/**
 * Dividing a negative score would raise it, so the sign picks the operation. With penalty 1.25, 2
 * becomes 1.6 and -2 becomes -2.5; both fall.
 */
function penalise(score: number, penalty: number): number {
  return score < 0 ? score * penalty : score / penalty
}

/** Scores equal to the last one kept stay too. */
function keepBest(scores: Float32Array, count: number): void {
  if (!(count > 0 && count < scores.length)) return
  // Typed arrays sort by number, ascending. For scores 1, 4, 2, 3 and a count of 2 the threshold
  // is the element at index 2, which is 3, so 1 and 2 are dropped.
  const threshold = scores.toSorted()[scores.length - count]!
  dropScores(scores, (score) => score < threshold)
}

function keepLikeliest(scores: Float32Array, share: number): void {
  if (!(share > 0 && share < 1)) return
  // Best first, and equal scores by lower index. Two dropped scores differ by NaN, which is falsy,
  // so they also fall back to the index order.
  const order = Array.from(scores.keys()).sort((one, other) => scores[other]! - scores[one]! || one - other)
  const probabilities = softmax(order.map((index) => scores[index]!))
  let sum = 0
  const kept = new Set<number>()
  for (const [position, index] of order.entries()) {
    // Checked before adding, so the score that crosses the share is still kept, and at least one
    // always is. Probabilities 0.6, 0.3 and 0.1 with share 0.7 keep the first two, as the sum is
    // 0.9 at the third.
    if (sum > share) break
    kept.add(index)
    sum += probabilities[position]!
  }
  dropScores(scores, (_, index) => !kept.has(index))
}

function dropScores(scores: Float32Array, isDropped: (score: number, index: number) => boolean): void {
  for (let index = 0; index < scores.length; index++) {
    // Negative infinity becomes probability 0 in `softmax`, while the array keeps its length.
    if (isDropped(scores[index]!, index)) scores[index] = Number.NEGATIVE_INFINITY
  }
}

/** Never one that was dropped, also for a draw of 0; undefined when rounding leaves nothing to draw. */
function drawIndex(probabilities: Float64Array): number | undefined {
  // Walks through the probabilities until the draw is used up. With 0, 0.25 and 0.75, a draw of
  // 0.5 leaves 0.5, 0.25 and then -0.5, which picks index 2.
  let rest = Math.random()
  for (let index = 0; index < probabilities.length; index++) {
    rest -= probabilities[index]!
    if (rest <= 0 && probabilities[index]! > 0) return index
  }
  return undefined
}
