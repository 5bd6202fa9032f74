import type { ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import type { Fields } from '@/document/values/stored-fields'

/** Of an item, besides its equaliser. */
const HEARD_FIELDS = [
  ...['id', 'type', 'trackId', 'from', 'durationInFrames', 'hidden', 'linkedGroupId'],
  ...['mediaId', 'audioSrc', 'compositionId', 'compositionControlOverrides'],
  ...['sourceStart', 'sourceEnd', 'sourceDuration', 'sourceRemainder', 'sourceFps', 'trimStart'],
  ...['speed', 'isReversed', 'timeRemapExtrapolation'],
  ...['volume', 'audioGainLeft', 'audioGainRight', 'audioPan', 'embeddedAudioMuted', 'soundRole'],
  ...['fadeIn', 'fadeOut', 'audioFadeIn', 'audioFadeOut'],
  ...['audioFadeInCurve', 'audioFadeOutCurve', 'audioFadeInCurveX', 'audioFadeOutCurveX'],
  ...['audioPitchSemitones', 'audioPitchCents', 'audioEffects'],
] as const

/** An edit replaces the items that it changes, a few of thousands. */
const heardTexts = new WeakMap<TimelineItem, string>()

const HEARD_LANES = new Set(['volume', 'speedRamp', 'timeRemap'])

/** Two equal ones mean that nothing which shapes the sound has changed. It pauses after each clip that is new to it. */
export function* audioMixSignature(
  items: readonly TimelineItem[],
  tracks: readonly Track[],
  transitions: readonly Transition[],
  keyframes: readonly ItemKeyframes[],
  extra?: unknown,
): Generator<void, string> {
  const heard = items.filter(({ type }) => type === 'audio' || type === 'video' || type === 'composition')
  for (const item of heard) {
    if (heardTexts.has(item)) continue
    heardTexts.set(item, heardText(item))
    yield
  }
  const mix = [
    tracks.map(({ id, muted, solo, volume, kind, audioEq }) => [id, muted, solo, volume, kind, audioEq]),
    transitions.map(({ leftClipId, rightClipId, durationInFrames }) => [
      leftClipId,
      rightClipId,
      durationInFrames,
    ]),
    keyframes.map(({ itemId, properties }) => [
      itemId,
      properties.filter(({ property }) => HEARD_LANES.has(property)),
    ]),
    extra,
  ]
  return [...heard.map((item) => heardTexts.get(item)), JSON.stringify(mix)].join()
}

function heardText(item: TimelineItem): string {
  const fields = HEARD_FIELDS.map((name) => (item as TimelineItem & Fields)[name])
  // The voice of an hour is long, and the same in all pieces of it.
  const ducking = { ...item.audioDucking, voicedRanges: item.audioDucking?.voicedRanges?.length }
  return JSON.stringify([
    ...fields,
    ducking,
    Object.entries(item).filter(([name]) => name.startsWith('audioEq')),
  ])
}
