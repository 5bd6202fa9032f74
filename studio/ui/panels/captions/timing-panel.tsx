/*
 * Shows when a caption line and its words are spoken and lets those times be typed or dragged.
 * Positions are held in timeline frames and shown in seconds; a time typed for a word is turned
 * into seconds of the source before it is stored. Changes to the whole line go through moveLine or
 * moveLineEnd to commitPhraseEdit, those to a word or a border through commitCueEdit. During a
 * drag the new place lives in local state, and nothing is committed until the pointer is released.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { formatFrameDuration } from '@/document/values/timecode'
import { NumberField } from '@/ui/kit/number-field'
import { formatDecimals } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import './timing-panel.css'
import { commitCueEdit, commitPhraseEdit } from './caption-edits'
import type { CaptionPhrase, PhraseWord } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'
import { borderAt, moveLine, moveLineEnd, sourceSecondsPerFrame } from './line-timing'

interface TimingPanelProps {
  phrase: CaptionPhrase
  bounds: { minStartFrame: number; maxEndFrame: number }
  /** Whose times are set; the first word's without one. */
  wordId: string | undefined
  fps: number
}

/** When the line and its words are said. */
export function TimingPanel({ phrase, bounds, wordId, fps }: TimingPanelProps) {
  const translate = useTranslate()
  const { words, startFrame, endFrame } = phrase
  // The two fields show the spoken times, which may differ from the frames of the line in the
  // header.
  const [first, last] = spokenFrames(phrase)
  const word = words.find(({ id }) => id === wordId) ?? words[0]
  const setEnd = (end: 'start' | 'end', seconds: number) =>
    commitPhraseEdit(phrase, moveLineEnd(phrase, end, seconds, bounds, fps))
  // 75 frames at 30 fps give 2.5 s.
  const length = formatDecimals((endFrame - startFrame) / fps, 1)
  return (
    <section className="quobrix-caption-timing" aria-label={translate('captionEditor.timing')}>
      <header>
        <h3>{translate('captionEditor.timing')}</h3>
        <span>{`${formatFrameDuration(startFrame, fps)} → ${formatFrameDuration(endFrame, fps)} · ${length} s`}</span>
      </header>
      <LineBar phrase={phrase} bounds={bounds} fps={fps} />
      <div className="quobrix-caption-times">
        <TimeField
          label={translate('captionEditor.start')}
          name={translate('captionEditor.lineStart')}
          frame={first}
          fps={fps}
          onCommit={(seconds) => setEnd('start', seconds)}
        />
        <TimeField
          label={translate('captionEditor.end')}
          name={translate('captionEditor.lineEnd')}
          frame={last}
          fps={fps}
          onCommit={(seconds) => setEnd('end', seconds)}
        />
      </div>
      {word && <WordTimes phrase={phrase} word={word} fps={fps} />}
    </section>
  )
}

/** The frames at which the first word of the line begins and the last one ends. */
function spokenFrames({ words, startFrame, endFrame }: CaptionPhrase): [first: number, last: number] {
  // A line without words falls back to its own frames.
  return [words[0]?.startFrame ?? startFrame, words.at(-1)?.endFrame ?? endFrame]
}

function WordTimes({ phrase, word, fps }: { phrase: CaptionPhrase; word: PhraseWord; fps: number }) {
  const translate = useTranslate()
  const { caption, cue } = phrase
  // The edit carries both ends of the word. The one not typed keeps its stored time, since the new
  // times are spread in last.
  const setWord = (times: { startSeconds?: number; endSeconds?: number }) => {
    const { id, startSeconds, endSeconds } = word
    commitCueEdit(caption.id, cue.id, { type: 'word-timing', wordId: id, startSeconds, endSeconds, ...times })
  }
  // Timeline and source may run at different rates, so a typed time is measured from the word's
  // start and scaled. At 30 fps, take a word that starts at frame 60 and at source second 10:
  // typing 2.5 means frame 75, 15 frames on. With 1/30 source seconds per frame that is 10.5, with
  // 1/15 it is 11.
  const perFrame = sourceSecondsPerFrame(phrase, fps)
  /** Source seconds of a time of the timeline, counted from the word's start. */
  const atTimeline = (seconds: number) => word.startSeconds + (seconds * fps - word.startFrame) * perFrame
  return (
    <>
      <WordStrip phrase={phrase} wordId={word.id} />
      <div className="quobrix-caption-times" data-word="true">
        <b dir="auto">{word.text}</b>
        <TimeField
          name={translate('captionEditor.wordStart')}
          frame={word.startFrame}
          fps={fps}
          onCommit={(seconds) => setWord({ startSeconds: atTimeline(seconds) })}
        />
        <TimeField
          name={translate('captionEditor.wordEnd')}
          frame={word.endFrame}
          fps={fps}
          onCommit={(seconds) => setWord({ endSeconds: atTimeline(seconds) })}
        />
      </div>
      <p className="quobrix-caption-note">{translate('captionEditor.timingHint')}</p>
    </>
  )
}

interface TimeFieldProps {
  label?: string
  /** The accessible name. */
  name: string
  frame: number
  fps: number
  onCommit(timelineSeconds: number): void
}

function TimeField({ label, name, frame, fps, onCommit }: TimeFieldProps) {
  // The value is rounded to hundredths, so frame 50 at 30 fps reads 1.67. What comes back on
  // commit is seconds, not frames.
  return (
    <NumberField
      label={name}
      mark={label}
      value={Math.round((100 * frame) / fps) / 100}
      min={0}
      step={0.01}
      unit="s"
      onCommit={onCommit}
    />
  )
}

/** Moves the whole line between its neighbours. */
function LineBar({ phrase, bounds, fps }: Omit<TimingPanelProps, 'wordId'>) {
  const translate = useTranslate()
  const track = useRef<HTMLDivElement>(null)
  const [shift, setShift] = useState(0)
  const { startFrame, endFrame } = phrase
  // At least one frame, because the span is divided by below.
  const span = Math.max(1, bounds.maxEndFrame - bounds.minStartFrame)
  const percent = (frames: number) => `${(100 * frames) / span}%`
  const drag = (press: PointerEvent<HTMLElement>) => {
    const width = track.current?.getBoundingClientRect().width ?? 0
    // Without a measured width, pixels cannot be turned into frames.
    if (width === 0) return
    // Kept beside the state because the handlers of this drag would see the shift only as it was
    // when the press began.
    let moved = 0
    startPointerDrag(press, {
      holder: press.currentTarget,
      move({ clientX }) {
        // The distance from the press counts, not the place of the pointer, so the bar does not
        // jump when gripped off its start. On a track of 300 px that spans 150 frames, 20 px make
        // 10 frames.
        const frames = Math.round(((clientX - press.clientX) / width) * span)
        // The line keeps its length and stays within its bounds: one from 60 to 120 between 50 and
        // 150 can move by -10 to 30 frames.
        moved = Math.min(bounds.maxEndFrame - endFrame, Math.max(bounds.minStartFrame - startFrame, frames))
        setShift(moved)
      },
      end() {
        // The shift has to go before the edit, whose phrase brings the new frames; otherwise the
        // move would be drawn twice.
        setShift(0)
        // A press without movement, or one that ends where it began, makes no edit.
        if (moved === 0) return
        commitPhraseEdit(phrase, moveLine(phrase, moved, fps))
      },
      cancel: () => setShift(0),
    })
  }
  const seconds = spokenFrames(phrase).map((frame) => formatDecimals(frame / fps, 2))
  return (
    <>
      <div className="quobrix-caption-times">
        <span>{translate('captionEditor.wholeLine')}</span>
        <output>{`${seconds.join('–')} s`}</output>
      </div>
      <div ref={track} className="quobrix-caption-line-track">
        <button
          type="button"
          aria-label={translate('captionEditor.moveLine')}
          style={{
            left: percent(startFrame + shift - bounds.minStartFrame),
            width: percent(endFrame - startFrame),
          }}
          onPointerDown={drag}
        />
      </div>
    </>
  )
}

/** The words along the time of their line, with a handle between each two. */
function WordStrip({ phrase, wordId }: { phrase: CaptionPhrase; wordId: string }) {
  const { caption, cue, words, startFrame, endFrame } = phrase
  const strip = useElement<HTMLDivElement>()
  // The border being dragged, named by the word before it; null outside a drag.
  const [dragged, setDragged] = useState<{ wordId: string; frame: number } | null>(null)
  // In a line from frame 60 to 120, frame 75 lies at 25 percent.
  const percent = (frame: number) => (100 * (frame - startFrame)) / Math.max(1, endFrame - startFrame)
  const drag = (press: PointerEvent<HTMLElement>, word: PhraseWord, next: PhraseWord) => {
    press.preventDefault()
    press.stopPropagation()
    const { left, width } = strip.current.getBoundingClientRect()
    if (width === 0) return
    // Stays null until the pointer moves, so a mere press on a handle commits nothing.
    let seconds: number | null = null
    startPointerDrag(press, {
      holder: press.currentTarget,
      move({ clientX }) {
        // The fraction falls below 0 or above 1 when the pointer leaves the strip, and borderAt
        // receives it like that. Its frame serves the drawing, its seconds the edit.
        const border = borderAt(phrase, word, next, (clientX - left) / width)
        seconds = border.seconds
        setDragged({ wordId: word.id, frame: border.frame })
      },
      end() {
        setDragged(null)
        if (seconds !== null) {
          commitCueEdit(caption.id, cue.id, { type: 'word-boundary', wordId: word.id, seconds })
        }
      },
      cancel: () => setDragged(null),
    })
  }
  return (
    <div ref={strip} className="quobrix-caption-strip">
      {words.map((word, at) => {
        const next = words[at + 1]
        // A dragged border is the end of its word and also the start of the next, so both are
        // redrawn. With words at 60–75 and 80–95 and the border at 78, the first reaches to 78 and
        // the second begins there; at rest the gap between them stays visible.
        const border = dragged?.wordId === word.id ? dragged.frame : word.endFrame
        const isAfterBorder = dragged !== null && dragged.wordId === words[at - 1]?.id
        const start = isAfterBorder ? dragged.frame : word.startFrame
        return (
          <span key={word.id}>
            <button
              type="button"
              aria-pressed={word.id === wordId}
              dir="auto"
              style={{ left: `${percent(start)}%`, width: `${percent(border) - percent(start)}%` }}
              onClick={() =>
                CaptionSelectionStore.getState().select({
                  captionId: caption.id,
                  cueId: cue.id,
                  wordId: word.id,
                })
              }
            >
              {word.text}
            </button>
            {next && (
              <BorderHandle
                word={word}
                next={next}
                left={`${percent(border)}%`}
                onPress={(press) => drag(press, word, next)}
              />
            )}
          </span>
        )
      })}
    </div>
  )
}

interface BorderHandleProps {
  word: PhraseWord
  next: PhraseWord
  left: string
  onPress(press: PointerEvent<HTMLElement>): void
}

/**
 * The handle works by pointer alone and is kept out of the tab order.
 */
function BorderHandle({ word, next, left, onPress }: BorderHandleProps) {
  const translate = useTranslate()
  return (
    <button
      type="button"
      data-handle="true"
      tabIndex={-1}
      aria-label={translate('timeline.captions.boundary', { before: word.text, after: next.text })}
      style={{ left }}
      onPointerDown={onPress}
    />
  )
}
