/*
 * Chooses the words that an export shows while it runs: an estimate of the time left, and a set of
 * messages for the current phase. Both functions keep no state and get the translation function
 * from outside. Numbers are rounded up, so the text doesn't promise less time than was estimated.
 */
import { firstOf } from '@/base/known-entries'
import type { TextIn, translate as translateText } from '@/base/translate'

type Translate = typeof translateText

/** Seconds that an export still takes; null before there is an estimate. */
export function describeRemainingTime(seconds: number | null, translate: Translate): string {
  if (seconds === null) return translate('export.progress.estimatingTime')
  // Below 12 no number is given; from there the steps of five begin at 15.
  if (seconds < 12) return translate('export.progress.fewSecondsLeft')
  // Steps of five keep the number from changing every second: 12 gives 15, and 59 gives 60.
  if (seconds < 60) return translate('export.progress.secondsLeft', { count: Math.ceil(seconds / 5) * 5 })
  // The limit is applied to rounded minutes: 3540 seconds are 59 minutes, while 3541 round up to
  // 60 and are told as one hour.
  const minutes = Math.ceil(seconds / 60)
  if (minutes < 60) return translate('export.progress.minutesLeft', { count: minutes })
  // Rounds a second time: 7201 seconds become 121 minutes and then 3 hours.
  return translate('export.progress.hoursLeft', { count: Math.ceil(minutes / 60) })
}

/**
 * The first key of a list doubles as the title, so no list may be empty and its order matters.
 */
interface PhaseTexts {
  audio: TextIn<'export.progress'>[]
  video: TextIn<'export.progress'>[]
  pattern: 'dots' | 'orbit' | 'drive'
}

const PREPARING: PhaseTexts = {
  audio: ['preparingAudio', 'gatheringMedia', 'gettingReady'],
  video: ['preparingVideo', 'gatheringMedia', 'gettingReady'],
  pattern: 'drive',
}

/**
 * Partial, so that looking up an unknown phase has to be handled.
 */
const PHASES: Partial<Record<string, PhaseTexts>> = {
  rendering: {
    audio: ['mixingAudio', 'bringingTracksTogether', 'keepingClear'],
    video: ['creatingVideo', 'bringingEditTogether', 'drawingDetails', 'keepingCrisp'],
    pattern: 'orbit',
  },
  encoding: {
    audio: ['finishingAudio', 'packingTogether', 'keepingQuality'],
    video: ['finishingVideo', 'packingTogether', 'keepingQuality'],
    pattern: 'orbit',
  },
  finalizing: {
    audio: ['savingAudio', 'downloadReady', 'almostDone'],
    video: ['savingVideo', 'downloadReady', 'almostDone'],
    pattern: 'dots',
  },
}

/** What the view shows in turn, the title first. */
export function exportPhaseMessages(
  phase: string,
  mode: 'audio' | 'video',
  translate: Translate,
): { title: string; messages: string[]; pattern: PhaseTexts['pattern'] } {
  // A phase without an entry, such as one before rendering, shows the texts of preparation.
  const texts = PHASES[phase] ?? PREPARING
  const messages = texts[mode].map((key) => translate(`export.progress.${key}`))
  return { title: firstOf(messages), messages, pattern: texts.pattern }
}
