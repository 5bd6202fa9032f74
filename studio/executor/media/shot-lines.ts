/*
 * Turns a shot log record into short text lines whose parts are joined by dots. Parts with nothing
 * to tell are left out, and text from outside goes through the quoting helpers, mostly with a
 * length limit.
 */
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import type { ShotLogRecord, ShotRecord } from '../records'

const BLACK = 0.08
const BLOWN = 0.05
const CLIPPED_SOUND = 0.0001
const MAX_WORDS = 60
const MAX_DESCRIPTION = 90

/** A line for each shot, or one for music. */
export function describeShotLogRecord({ file, duration, shots, music }: ShotLogRecord): string[] {
  const name = outsideText(file)
  // Shots win over music, and an empty list of shots gives no lines at all.
  if (shots) return shots.map((shot) => shotLine(name, shot))
  return music ? [musicLine(`${name} ${duration.toFixed(1)}s`, music)] : []
}

function shotLine(file: string, shot: ShotRecord): string {
  const { n, start, end, motion, soft, brightness, loudness, clipped, words, note, description } = shot
  // A note takes the place of the description.
  const seen = note ?? description
  // Highlights of 0.05 just reach the limit and read "5% blown". Clipped audio that is missing
  // counts as 0, so it adds nothing.
  return [
    `${file} #${n} ${start.toFixed(2)}–${end.toFixed(2)}s`,
    motion,
    soft ? 'soft' : 'sharp',
    ...(brightness < BLACK ? ['black'] : []),
    ...(loudness === null ? [] : [`${Math.round(loudness)} LUFS`]),
    ...(clipped.highlights >= BLOWN ? [`${Math.round(100 * clipped.highlights)}% blown`] : []),
    ...((clipped.audio ?? 0) >= CLIPPED_SOUND ? ['clipped sound'] : []),
    ...(words ? [quoteOutside(words, MAX_WORDS)] : []),
    ...(seen ? [outsideText(seen, MAX_DESCRIPTION)] : []),
  ].join(' · ')
}

function musicLine(
  title: string,
  { bpm, confidence, bars, sections }: NonNullable<ShotLogRecord['music']>,
): string {
  // Without a tempo, the bars and sections are not told either.
  if (bpm === null) return `${title} · no steady beat`
  const parts = sections.map(
    ({ start, end, bars: count, levelDb }) =>
      `${start.toFixed(1)}–${end.toFixed(1)}s ${count} bars ${levelDb} dB`,
  )
  return [
    title,
    `${bpm} BPM (confidence ${confidence})`,
    `${bars} bars`,
    ...(parts.length > 0 ? [`sections ${parts.join(', ')}`] : []),
  ].join(' · ')
}
