/*
 * Turns stored equaliser fields into complete settings, and settings into digital filters. Reading
 * accepts the flat fields of a clip as well as a settings record, folds the older low and high
 * cuts into the two end bands, and fills in defaults and limits. For playback, `audioEqStages`
 * collects the stages a clip passes and remembers each by the object it came from, so records must
 * be replaced and not edited. `audioEqSections` then designs the filters from normalised settings;
 * the drawn curve uses those same sections, and `runFilterSection` applies one section to samples.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { AudioEqFilterType, AudioEqSettings, ItemAudioEqFields, TimelineItem, Track } from '../records'
import { flagOr, knownChoice, numberOr, oneOf } from './stored-fields'

/** A filter of up to the second order, a0 = 1. */
export interface FilterSection {
  b0: number
  b1: number
  b2: number
  /**
   * The feedback terms are subtracted: y = b0·x + b1·x₁ + b2·x₂ − a1·y₁ − a2·y₂, where ₁ and ₂
   * mark the values one and two samples back.
   */
  a1: number
  a2: number
}

/** A gain below this changes nothing that one hears. */
const AUDIBLE_DB = 0.01

/** Designs at half the sample rate would fold over. */
const HIGHEST_FREQUENCY_SHARE = 0.499

/**
 * The end bands cannot cross: the first stops at 399 Hz and the sixth begins at 1400.
 */
export const AUDIO_EQ_LIMITS = {
  gainDb: [-20, 20],
  q: [0.3, 10.3],
  band1FrequencyHz: [20, 399],
  bandFrequencyHz: [20, 22_000],
  band6FrequencyHz: [1400, 22_000],
} as const satisfies Record<string, readonly [number, number]>

/**
 * Multiples of 6, because the slope divided by 6 is the order of the filter, 1 to 4.
 */
export const AUDIO_EQ_SLOPES = [6, 12, 18, 24] as const

export const AUDIO_EQ_FILTER_TYPES: readonly AudioEqFilterType[] = [
  'peaking',
  'notch',
  'low-shelf',
  'high-shelf',
]

/** The mid band has a gain alone. */
const MID_BAND = { frequencyHz: 1000, q: 0.9 }

/**
 * The keys count as well as the values: `EQ_FIELDS` is taken from them, so a field missing here is
 * neither read from a clip nor compared. The middle bands are on but have no gain, and the end
 * bands are off, so the defaults leave a sound as it is. `enabled` is no key of it and is added by
 * hand where it is needed.
 */
const DEFAULT_EQ: AudioEqSettings = {
  outputGainDb: 0,
  band1Enabled: false,
  band1Type: 'high-pass',
  band1FrequencyHz: 80,
  band1GainDb: 0,
  band1Q: 0.9,
  band1SlopeDbPerOct: 12,
  lowCutEnabled: false,
  lowCutFrequencyHz: 80,
  lowCutSlopeDbPerOct: 12,
  lowEnabled: true,
  lowType: 'low-shelf',
  lowFrequencyHz: 120,
  lowGainDb: 0,
  lowQ: 0.9,
  lowMidEnabled: true,
  lowMidType: 'peaking',
  lowMidFrequencyHz: 400,
  lowMidGainDb: 0,
  lowMidQ: 0.9,
  midGainDb: 0,
  highMidEnabled: true,
  highMidType: 'peaking',
  highMidFrequencyHz: 2500,
  highMidGainDb: 0,
  highMidQ: 0.9,
  highEnabled: true,
  highType: 'high-shelf',
  highFrequencyHz: 8000,
  highGainDb: 0,
  highQ: 0.9,
  band6Enabled: false,
  band6Type: 'low-pass',
  band6FrequencyHz: 12_000,
  band6GainDb: 0,
  band6Q: 0.9,
  band6SlopeDbPerOct: 12,
  highCutEnabled: false,
  highCutFrequencyHz: 12_000,
  highCutSlopeDbPerOct: 12,
}

type EqField = keyof AudioEqSettings
type EqSource = Partial<AudioEqSettings> | ItemAudioEqFields

const EQ_FIELDS = Object.keys(DEFAULT_EQ) as EqField[]
/** Those of a clip, which are read for every clip of a timeline whenever its sound changes. */
const CLIP_FIELDS = Object.fromEntries(
  ['enabled', ...EQ_FIELDS].map((field) => [field, `audioEq${capitalized(field)}`]),
)
export const CLIP_EQ_FIELDS: readonly string[] = Object.values(CLIP_FIELDS)
/**
 * Holds both spellings, `lowGainDb` and `audioEqLowGainDb`, because `readField` accepts either.
 */
const NAMES_IN_A_CLIP = new Set(Object.entries(CLIP_FIELDS).flat())
const MIDDLE_BANDS = ['low', 'lowMid', 'highMid', 'high'] as const

/** The two end bands, each with the cut that mirrors it. */
const END_BANDS = [
  { band: 'band1', cut: 'lowCut', passType: 'high-pass', hz: AUDIO_EQ_LIMITS.band1FrequencyHz },
  { band: 'band6', cut: 'highCut', passType: 'low-pass', hz: AUDIO_EQ_LIMITS.band6FrequencyHz },
] as const

/**
 * One of these being set is enough for an end band to count over its cut.
 */
const END_BAND_TRAITS = ['Enabled', 'Type', 'FrequencyHz', 'GainDb', 'Q', 'SlopeDbPerOct'] as const
const CUT_TRAITS = ['Enabled', 'FrequencyHz', 'SlopeDbPerOct'] as const

/** From the flat `audioEq…` fields; what is not set is absent. */
function readItemAudioEq(item: ItemAudioEqFields): Partial<AudioEqSettings> {
  // Most clips have no equaliser, and the plan of a timeline's sound asks them all.
  if (!Object.keys(item).some((name) => NAMES_IN_A_CLIP.has(name))) return {}
  // Unset fields are dropped and not kept as undefined, since `stageOf` counts the keys to learn
  // whether a clip has an equaliser at all.
  const fields = (['enabled', ...EQ_FIELDS] as EqField[])
    .map((field) => [field, readField(item, field)] as const)
    .filter(([, value]) => value !== undefined)
  return Object.fromEntries(fields)
}

/** The same, with the cuts of older clips carried into the end bands. */
export function readItemAudioEqLegacy(item: ItemAudioEqFields): Partial<AudioEqSettings> {
  // A fresh object, so the writes below do not reach the clip.
  const settings: Partial<Record<EqField, unknown>> = readItemAudioEq(item)
  for (const { band, cut, passType } of END_BANDS) {
    // Without this, every clip with some other equaliser field would be given end band types it
    // never had.
    if (CUT_TRAITS.every((trait) => settings[`${cut}${trait}`] === undefined)) continue
    for (const trait of CUT_TRAITS) {
      // The band's own value wins; the cut only fills gaps. A cut slope of 24 beside a band
      // frequency of 9000 gives a band with both.
      const value = settings[`${band}${trait}`] ?? settings[`${cut}${trait}`]
      if (value !== undefined) settings[`${band}${trait}`] = value
    }
    settings[`${band}Type`] ??= passType
  }
  return settings as Partial<AudioEqSettings>
}

/** Every band with its defaults and within its limits; reads a settings record as well as a clip. */
export function normalizeAudioEq(source: EqSource): AudioEqSettings {
  const read = (field: EqField) => readField(source, field)
  const result: Record<string, unknown> = {}
  const write = (field: EqField, value: unknown) => {
    result[field] = value
  }
  // Gains fall back to 0 whatever the field, so a missing gain never changes the level.
  const gain = (field: EqField) => write(field, numberOr(read(field), 0, AUDIO_EQ_LIMITS.gainDb))
  const quality = (field: EqField) =>
    write(field, numberOr(read(field), DEFAULT_EQ[field] as number, AUDIO_EQ_LIMITS.q))

  gain('outputGainDb')
  gain('midGainDb')
  for (const band of MIDDLE_BANDS) {
    write(`${band}Enabled`, flagOr(read(`${band}Enabled`), DEFAULT_EQ[`${band}Enabled`]))
    write(`${band}Type`, knownChoice(AUDIO_EQ_FILTER_TYPES, read(`${band}Type`)) ?? DEFAULT_EQ[`${band}Type`])
    const frequency = `${band}FrequencyHz` as const
    write(frequency, numberOr(read(frequency), DEFAULT_EQ[frequency], AUDIO_EQ_LIMITS.bandFrequencyHz))
    gain(`${band}GainDb`)
    quality(`${band}Q`)
  }
  for (const { band, cut, passType, hz } of END_BANDS) {
    // The choice is made once for the whole band, so band and cut are never mixed here. With only
    // a low cut at 60 Hz switched on, the first band becomes a high-pass at 60 Hz with the default
    // slope of 12. Once normalised, the band fields are set, so a second pass reads those.
    const isOwnBand = END_BAND_TRAITS.some((trait) => read(`${band}${trait}`) !== undefined)
    const from = isOwnBand ? band : cut
    const enabled = flagOr(read(`${from}Enabled`), false)
    // The pass type stands in the list for its own end only: the first band can be a high-pass but
    // not a low-pass.
    const type = isOwnBand ? oneOf([passType, ...AUDIO_EQ_FILTER_TYPES], read(`${band}Type`)) : passType
    const frequency = numberOr(read(`${from}FrequencyHz`), DEFAULT_EQ[`${band}FrequencyHz`], hz)
    const slope =
      knownChoice(AUDIO_EQ_SLOPES, read(`${from}SlopeDbPerOct`)) ?? DEFAULT_EQ[`${band}SlopeDbPerOct`]
    write(`${band}Enabled`, enabled)
    write(`${band}Type`, type)
    gain(`${band}GainDb`)
    quality(`${band}Q`)
    // The cut mirrors the band and is on only while the band is a pass filter; a first band turned
    // into a peak leaves `lowCutEnabled` false. Frequency and slope are copied in either case, so
    // the two forms agree.
    write(`${cut}Enabled`, enabled && type === passType)
    for (const end of [band, cut] as const) {
      write(`${end}FrequencyHz`, frequency)
      write(`${end}SlopeDbPerOct`, slope)
    }
  }
  return result as unknown as AudioEqSettings
}

/**
 * What the sound of a track's clips passes: their own equaliser, that of the track and its group, and the bus; then
 * `outer`, the stages of what holds the timeline.
 */
export function audioEqStages(
  track: Track,
  tracks: readonly Track[],
  bus?: AudioEqSettings,
  outer: readonly AudioEqSettings[] = [],
): (item: TimelineItem) => readonly AudioEqSettings[] {
  const group = tracks.find((entry) => entry.id === track.parentTrackId)
  // Missing stages and those switched off both come out as an empty list and vanish. `outer` is
  // added as it is given, so it should hold finished stages.
  const passed = [track.audioEq, group?.audioEq, bus].flatMap((source) => (source && stageOf(source)) ?? [])
  const shared = [...passed, ...outer]
  return (item) => {
    const own = stageOf(item)
    // Clips without an equaliser of their own all receive the same `shared` array, which lets
    // `audioEqListsEqual` settle them by identity. Nobody may change that array.
    return own ? [own, ...shared] : shared
  }
}

// Records are replaced, never changed, and every edit during playback asks for all clips again.
const stages = new WeakMap<TimelineItem | Partial<AudioEqSettings>, AudioEqSettings | null>()

function stageOf(source: TimelineItem | Partial<AudioEqSettings>): AudioEqSettings | null {
  let stage = stages.get(source)
  // Null is a remembered answer, "no stage", and only undefined means not yet worked out; testing
  // for falsy would repeat the work for every clip without an equaliser.
  if (stage === undefined) {
    // `trackId` is what marks a clip. Only a clip can come out as having no equaliser; an empty
    // settings record is still filled with defaults.
    const settings = 'trackId' in source ? readItemAudioEqLegacy(source) : source
    const isNone = settings !== source && Object.keys(settings).length === 0
    // Only an explicit false switches a stage off; an absent `enabled` counts as on.
    stage = isNone || settings.enabled === false ? null : normalizeAudioEq(settings)
    stages.set(source, stage)
  }
  return stage
}

export function isAudioEqAudible(settings?: Partial<AudioEqSettings>): boolean {
  if (!settings) return false
  // These two gains have no switch of their own, so they are looked at before any band.
  if (isAudibleGain(settings.outputGainDb) || isAudibleGain(settings.midGainDb)) return true
  return (
    MIDDLE_BANDS.some((band) => actsOnSound(settings, band)) ||
    END_BANDS.some(
      ({ band, passType }) =>
        settings[`${band}Enabled`] &&
        (settings[`${band}Type`] === passType || isAudibleGain(settings[`${band}GainDb`])),
    )
  )
}

export function audioEqListsEqual(
  a: readonly (AudioEqSettings | undefined)[] | undefined,
  b: readonly (AudioEqSettings | undefined)[] | undefined,
): boolean {
  // Also covers two absent lists, which are equal, while an absent and an empty one are not.
  if (a === b) return true
  if (!a || !b || a.length !== b.length) return false
  return a.every((first, at) => {
    const second = b[at]
    return (
      first !== undefined &&
      second !== undefined &&
      EQ_FIELDS.every((field) => first[field] === second[field])
    )
  })
}

/**
 * The filters of a stage in their order, without its output gain. A cut of 6 dB an octave is one section of the
 * first order, one of 24 dB four equal ones.
 */
export function audioEqSections(settings: AudioEqSettings, sampleRate: number): FilterSection[] {
  // Settings have to be normalised, since frequencies, slopes and Q are used as they stand. With
  // every band at work and both cuts at 18 or 24 dB there are nine sections, the most there can
  // be.
  const [band1, band6] = END_BANDS
  return [
    ...endBandSections(settings, band1, sampleRate),
    ...middleBandSections(settings, 'low', sampleRate),
    ...middleBandSections(settings, 'lowMid', sampleRate),
    ...(isAudibleGain(settings.midGainDb)
      ? [gainFilter('peaking', MID_BAND.frequencyHz, settings.midGainDb, MID_BAND.q, sampleRate)]
      : []),
    ...middleBandSections(settings, 'highMid', sampleRate),
    ...middleBandSections(settings, 'high', sampleRate),
    ...endBandSections(settings, band6, sampleRate),
  ]
}

/** What the drawn curve shows at a frequency. */
export function audioEqResponseDb(settings: AudioEqSettings, hz: number, sampleRate: number): number {
  // Radians per sample. The sections run one after another, so their decibels add up.
  const w = (2 * Math.PI * hz) / sampleRate
  return audioEqSections(settings, sampleRate).reduce((db, { b0, b1, b2, a1, a2 }) => {
    // The size of the numerator at this frequency, and below it that of the denominator. The sign
    // of the sine part is left out, as `hypot` squares it.
    const through = Math.hypot(
      b0 + b1 * Math.cos(w) + b2 * Math.cos(2 * w),
      b1 * Math.sin(w) + b2 * Math.sin(2 * w),
    )
    const back = Math.hypot(
      1 + a1 * Math.cos(w) + a2 * Math.cos(2 * w),
      a1 * Math.sin(w) + a2 * Math.sin(2 * w),
    )
    // A high-pass lets nothing through at 0 Hz, and the logarithm of 0 is minus infinity. The
    // floor keeps the sum finite, at some −6500 dB.
    return db + 20 * Math.log10(Math.max(through / back, Number.MIN_VALUE))
  }, 0)
}

/** Works in place; `state` holds two numbers from one piece of a sound to the next. */
export function runFilterSection(
  { b0, b1, b2, a1, a2 }: FilterSection,
  state: Float64Array,
  samples: Float32Array,
): void {
  // The state belongs to one section and one channel: start it at zeros and hand back the same
  // array with the next piece, or the joint between pieces may click.
  let z1 = state[0]!
  let z2 = state[1]!
  for (let i = 0; i < samples.length; i++) {
    const x = samples[i]!
    const y = b0 * x + z1
    // `z1` has to come first, because it needs `z2` as the previous sample left it.
    z1 = b1 * x - a1 * y + z2
    z2 = b2 * x - a2 * y
    samples[i] = y
  }
  state[0] = z1
  state[1] = z2
}

type PassType = (typeof END_BANDS)[number]['passType']

function endBandSections(
  settings: AudioEqSettings,
  { band, passType }: (typeof END_BANDS)[number],
  sampleRate: number,
): FilterSection[] {
  if (!settings[`${band}Enabled`]) return []
  const frequency = settings[`${band}FrequencyHz`]
  const type = settings[`${band}Type`]
  if (type === passType) {
    // Gain and Q play no part in a pass filter. A slope of 18 gives order 3.
    return butterworthSections(passType, frequency, settings[`${band}SlopeDbPerOct`] / 6, sampleRate)
  }
  return [
    gainFilter(
      type as AudioEqFilterType,
      frequency,
      settings[`${band}GainDb`],
      settings[`${band}Q`],
      sampleRate,
    ),
  ]
}

function middleBandSections(
  settings: AudioEqSettings,
  band: (typeof MIDDLE_BANDS)[number],
  sampleRate: number,
): FilterSection[] {
  // No section at all, instead of one that passes everything unchanged, so a flat band costs
  // nothing while playing.
  if (!actsOnSound(settings, band)) return []
  const frequency = settings[`${band}FrequencyHz`]
  const gainDb = settings[`${band}GainDb`]
  return [gainFilter(settings[`${band}Type`], frequency, gainDb, settings[`${band}Q`], sampleRate)]
}

function actsOnSound(settings: Partial<AudioEqSettings>, band: (typeof MIDDLE_BANDS)[number]): boolean {
  if (!settings[`${band}Enabled`]) return false
  // A notch takes no gain, so its gain cannot tell whether it acts.
  return settings[`${band}Type`] === 'notch' || isAudibleGain(settings[`${band}GainDb`])
}

/** 3 dB down at its frequency, whatever its order. */
function butterworthSections(
  type: PassType,
  frequencyHz: number,
  order: number,
  sampleRate: number,
): FilterSection[] {
  // Each pair of poles becomes a section with its own Q. Order 2 has one of 0.71; order 4 has two,
  // of 1.31 and 0.54, which together are 3 dB down at the corner. Order 3 has one of 1 and the
  // first-order section added below; order 1 has that section alone.
  const pairs = Array.from({ length: Math.floor(order / 2) }, (_, pair) => {
    const q = 0.5 / Math.sin(((2 * pair + 1) * Math.PI) / (2 * order))
    return secondOrderPass(type, frequencyHz, q, sampleRate)
  })
  return order % 2 === 0 ? pairs : [firstOrderPass(type, frequencyHz, sampleRate), ...pairs]
}

function secondOrderPass(type: PassType, frequencyHz: number, q: number, sampleRate: number): FilterSection {
  const w = angularFrequency(frequencyHz, sampleRate)
  const cos = Math.cos(w)
  const alpha = Math.sin(w) / (2 * q)
  // The numerator's terms cancel where nothing may pass: the high-pass weights −1, 2, −1 sum to
  // zero at 0 Hz, the low-pass weights 1, 2, 1 at half the sample rate.
  const middle = type === 'high-pass' ? -1 - cos : 1 - cos
  const outer = Math.abs(middle) / 2
  return overA0([outer, middle, outer], [1 + alpha, -2 * cos, 1 - alpha])
}

function firstOrderPass(type: PassType, frequencyHz: number, sampleRate: number): FilterSection {
  // The tangent makes up for the bending of frequencies in the bilinear transform, so the corner
  // lies exactly at `frequencyHz`.
  const k = Math.tan(angularFrequency(frequencyHz, sampleRate) / 2)
  const a1 = (k - 1) / (k + 1)
  const b0 = (type === 'high-pass' ? 1 : k) / (k + 1)
  return { b0, b1: type === 'high-pass' ? -b0 : b0, b2: 0, a1, a2: 0 }
}

/** The designs of the Audio EQ Cookbook; shelves have slope 1 and take no Q. */
function gainFilter(
  type: AudioEqFilterType,
  frequencyHz: number,
  gainDb: number,
  q: number,
  sampleRate: number,
): FilterSection {
  const w = angularFrequency(frequencyHz, sampleRate)
  const cos = Math.cos(w)
  const sin = Math.sin(w)
  // Divided by 40 and not 20, because the gain is split between numerator and denominator: 20 dB
  // gives about 3.16, and its square is the factor of 10.
  const a = 10 ** (gainDb / 40)
  if (type === 'peaking' || type === 'notch') {
    const alpha = sin / (2 * q)
    // At the centre a peak reaches `up / down`, which is `a` squared. A notch has 0 on top, so its
    // centre is silenced whatever `gainDb` says.
    const [up, down] = type === 'peaking' ? [alpha * a, alpha / a] : [0, alpha]
    return overA0([1 + up, -2 * cos, 1 - up], [1 + down, -2 * cos, 1 - down])
  }
  const slope = Math.sqrt(a) * Math.SQRT2 * sin
  /** The high shelf is the low one with its spectrum turned round. */
  const c = type === 'low-shelf' ? cos : -cos
  // Turning the spectrum round flips the sign of the cosine and of the two middle coefficients;
  // both must change together.
  const turn = type === 'low-shelf' ? 1 : -1
  return overA0(
    [
      a * (a + 1 - (a - 1) * c + slope),
      turn * 2 * a * (a - 1 - (a + 1) * c),
      a * (a + 1 - (a - 1) * c - slope),
    ],
    [a + 1 + (a - 1) * c + slope, turn * -2 * (a - 1 + (a + 1) * c), a + 1 + (a - 1) * c - slope],
  )
}

function overA0(
  [b0, b1, b2]: [number, number, number],
  [a0, a1, a2]: [number, number, number],
): FilterSection {
  // `runFilterSection` never divides by a0, so it has to be 1 by the time a section leaves here.
  return { b0: b0 / a0, b1: b1 / a0, b2: b2 / a0, a1: a1 / a0, a2: a2 / a0 }
}

function angularFrequency(frequencyHz: number, sampleRate: number): number {
  // At a sample rate of 16,000 a band at 22,000 Hz is designed at 7984. At exactly half the rate
  // the sine would be 0, the poles of a second-order filter would sit on the edge of stability,
  // and the tangent of the first-order one would run off.
  return 2 * Math.PI * Math.min(frequencyHz / sampleRate, HIGHEST_FREQUENCY_SHARE)
}

function isAudibleGain(gainDb: number | undefined): boolean {
  // The sign does not matter, an absent gain counts as 0, and exactly 0.01 dB is still unheard.
  return Math.abs(gainDb ?? 0) > AUDIBLE_DB
}

function readField(source: EqSource, field: EqField): unknown {
  const fields = source as Record<string, unknown>
  // The plain name goes first, then the clip's spelling, so one reader serves both sources. Null
  // counts as unset, but false and 0 are kept, which `||` would lose.
  return fields[field] ?? fields[CLIP_FIELDS[field]!]
}
