import { Fragment, type KeyboardEvent, type ReactNode, useState } from 'react'
import { formatDurationText } from '@/document/values/timecode'
import { openCaptionInSourceMonitor } from '@/local-ai/search/scene-browser'
import { useTranslate } from '@/ui/kit/use-translate'
import { neighbourOf } from '../library/library-grid'
import { CaptionThumbnail } from './caption-thumbnail'
import { SignalBadge, signalTones } from './signal-badge'
import type { SceneMatch } from './use-scene-search'

interface SceneResultsProps {
  matches: readonly SceneMatch[]
  view: 'list' | 'grid'
  /** The best match is marked, and each tells why it is there. */
  isExplained: boolean
}

const SHOWN_AT_ONCE = 60

/** Tab reaches one of the scenes, the arrow keys the others. More come with the scroll. */
export function SceneResults({ matches, view, isExplained }: SceneResultsProps) {
  const translate = useTranslate()
  const [shownCount, setShownCount] = useState(SHOWN_AT_ONCE)
  const [focusedId, setFocusedId] = useState('')
  const shown = matches.slice(0, shownCount)
  const currentId = shown.some(({ id }) => id === focusedId) ? focusedId : shown[0]?.id
  return (
    <ul
      className="quobrix-scene-results"
      data-view={view}
      aria-label={translate('sceneBrowser.results')}
      onKeyDown={moveBetweenScenes}
      onScroll={({ currentTarget: { scrollTop, clientHeight, scrollHeight } }) => {
        const isNearEnd = scrollTop + 2 * clientHeight > scrollHeight
        if (isNearEnd && shownCount < matches.length) setShownCount(shownCount + SHOWN_AT_ONCE)
      }}
    >
      {shown.map((match, index) => (
        <li key={match.id}>
          <button
            type="button"
            data-scene={match.id}
            tabIndex={match.id === currentId ? 0 : -1}
            onFocus={() => setFocusedId(match.id)}
            onClick={() => openCaptionInSourceMonitor(match.mediaId, match.timeSec)}
          >
            <span className="quobrix-scene-frame">
              <CaptionThumbnail scene={match} />
              <time>{formatDurationText(match.timeSec)}</time>
            </span>
            <span className="quobrix-scene-words">
              <span className="quobrix-scene-text" data-tooltip={match.text}>
                {markedText(match)}
              </span>
              <span className="quobrix-scene-source" data-tooltip="">
                {match.mediaFileName}
              </span>
              {isExplained && (
                <span className="quobrix-scene-signals">
                  {signalTones(match, index === 0 && matches.length > 1).map((tone) => (
                    <SignalBadge key={tone} tone={tone} />
                  ))}
                </span>
              )}
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}

function markedText({ text, matchSpans }: SceneMatch): ReactNode {
  const starts = [0, ...matchSpans.map(([, end]) => end)]
  return starts.map((start, index) => {
    const [from, to] = matchSpans[index] ?? [text.length, text.length]
    return (
      <Fragment key={start}>
        {text.slice(start, from)}
        {to > from && <mark>{text.slice(from, to)}</mark>}
      </Fragment>
    )
  })
}

function moveBetweenScenes(event: KeyboardEvent<HTMLElement>): void {
  const scenes = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-scene]')]
  const next = neighbourOf(scenes, event.target as HTMLElement, event.key)
  if (!next) return
  event.preventDefault()
  next.focus()
  next.scrollIntoView({ block: 'nearest' })
}
