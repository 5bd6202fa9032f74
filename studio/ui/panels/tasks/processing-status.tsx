/*
 * Shows the state of a long piece of work: an animated grid or a final icon, a title that can
 * rotate through messages, and the time taken. `ProcessingStatusIndicator` passes the state on to
 * the other two components. The clock runs only while processing with a known start, so the time
 * stands still on completion, and it is hidden on an error.
 */
import { CircleAlert } from 'lucide'
import { useEffect, useState } from 'react'
import { formatDurationText } from '@/document/values/timecode'
import { classNames } from '@/ui/kit/class-names'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { useSeconds } from './background-tasks-list'
import './processing-status.css'

interface LoaderPattern {
  /** Milliseconds for each cell of three columns; null stays dim. */
  delays: readonly (number | null)[]
  round: boolean
  /** Of one pulse. */
  durationMs: number
}

/**
 * In three columns the delays grow clockwise by 120 ms from the top left: 0, 120, 240, then 360 at
 * the right, 480, 600, 720 along the bottom and 840 at the left. The centre stays dim. Eight steps
 * of 120 make 960, the length of a pulse, so the round closes without a gap.
 */
const LOADER_PATTERNS = {
  orbit: { delays: [0, 120, 240, 840, null, 360, 720, 600, 480], round: true, durationMs: 960 },
} satisfies Record<string, LoaderPattern>

type LoaderName = keyof typeof LOADER_PATTERNS

const ErrorIcon = createIcon(CircleAlert, 'ErrorIcon')

const MESSAGE_MS = 3_600

type ProcessingState = 'processing' | 'complete' | 'error'

interface ProcessingStatusIndicatorProps {
  title: string
  /** Shown in turn in the place of the title. */
  messages?: readonly string[]
  /**
   * In milliseconds since the epoch, as it is compared with `Date.now()`. Without it no time is
   * shown and no timer runs.
   */
  startedAtMs?: number
  pattern?: LoaderName
  state?: ProcessingState
  headingLevel?: 1 | 2
  titleClassName?: string
  className?: string
}

/** For long work on this device: that it goes on, what it does and for how long. */
export function ProcessingStatusIndicator(props: ProcessingStatusIndicatorProps) {
  // Without messages the title is the only one, and a single message does not rotate.
  const { title, messages = [title], startedAtMs, pattern = 'orbit', state = 'processing' } = props
  const now = useSeconds(startedAtMs !== undefined && state === 'processing')
  const seconds = startedAtMs === undefined ? 0 : Math.max(0, Math.floor((now - startedAtMs) / 1000))
  return (
    <div className={classNames('quobrix-processing', props.className)}>
      <PixelLoader pattern={pattern} state={state} />
      <RotatingStatusTitle
        messages={messages}
        accessibleTitle={title}
        shimmer={state === 'processing'}
        headingLevel={props.headingLevel ?? 1}
        className={props.titleClassName}
      />
      {startedAtMs !== undefined && state !== 'error' && <time>{formatDurationText(seconds)}</time>}
    </div>
  )
}

function PixelLoader({ pattern, state }: { pattern: LoaderName; state: ProcessingState }) {
  if (state === 'error') return <ErrorIcon size={16} color="var(--danger)" />
  if (state === 'complete') return <CheckIcon size={16} color="var(--accent)" />
  const { delays, round, durationMs } = LOADER_PATTERNS[pattern]
  // A lit cell gets `undefined` for `data-dim`, which leaves the attribute out; React would write
  // false as the text "false", and a selector for the bare attribute would still match.
  return (
    <span
      className="quobrix-pixel-loader"
      data-loader-variant={pattern}
      data-round={round}
      aria-hidden="true"
    >
      {delays.map((delay, cell) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place.
          key={cell}
          data-dim={delay === null || undefined}
          style={
            delay === null
              ? undefined
              : { animationDelay: `${delay}ms`, animationDuration: `${durationMs}ms` }
          }
        />
      ))}
    </span>
  )
}

interface RotatingStatusTitleProps {
  messages: readonly string[]
  accessibleTitle: string
  shimmer: boolean
  headingLevel: 1 | 2
  className?: string
}

function RotatingStatusTitle(props: RotatingStatusTitleProps) {
  const { messages, accessibleTitle, shimmer, headingLevel, className } = props
  // Compares the messages by content. The array may be new on each render, as the default
  // `[title]` is, and as a dependency it would restart the timer each time.
  const list = messages.join('\0')
  const count = messages.length
  const [shown, setShown] = useState({ list, index: 0 })
  // The stored index only grows and is wrapped here: with 3 messages, 4 shows the one at 1.
  // Another list starts at 0 at once, without waiting for a tick. `Math.max` keeps an empty list
  // from giving NaN.
  const index = shown.list === list ? shown.index % Math.max(1, count) : 0
  useEffect(() => {
    // With reduced motion the text stays on the current message; the preference is read when the
    // effect runs, not watched.
    if (count < 2 || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    // If the stored index belongs to an earlier list, message 0 of the new one has already been on
    // show, so the next is 1.
    const turn = () => setShown((last) => ({ list, index: last.list === list ? last.index + 1 : 1 }))
    const timer = setInterval(turn, MESSAGE_MS)
    return () => clearInterval(timer)
  }, [list, count])
  const Heading = headingLevel === 1 ? 'h1' : 'h2'
  // Screen readers get the steady title, and the changing text is hidden from them. The key
  // changes with the message, so React mounts a new span and a CSS animation on it starts afresh.
  return (
    <Heading className={className}>
      <span className="quobrix-hidden-text">{accessibleTitle}</span>
      <span
        key={`${list}${index}`}
        className={shimmer ? 'quobrix-caption-onboarding-shimmer' : undefined}
        aria-hidden="true"
      >
        {messages[index] ?? accessibleTitle}
      </span>
    </Heading>
  )
}
