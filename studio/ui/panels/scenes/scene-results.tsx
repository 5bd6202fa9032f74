/*
 * Draws the found scenes as a list or a grid that grows with the scroll, each with picture, time,
 * marked words and file name, and with its reasons if asked. SceneResults cuts the matches to the
 * shown count, and each scene's CaptionThumbnail waits until it is seen before it reads or makes
 * its picture. Pictures become object URLs in a cache shared by the whole module, so a scene that
 * is mounted again can show its picture at once.
 */
import { Award, Film, Image, Palette, Sparkles, TextSearch } from 'lucide'
import { Fragment, type ReactNode, useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { formatDurationText } from '@/document/values/timecode'
import { ensureCaptionThumbnail } from '@/local-ai/search/caption-thumbnails'
import { openCaptionInSourceMonitor } from '@/local-ai/search/scene-browser'
import type { SemanticMatch } from '@/storage/library/scene-search'
import { readCaptionThumbnail } from '@/storage/workspace/visual-captions'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useSeen } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { moveBetweenTiles } from '../library/library-grid'
import type { SceneEntry, SceneMatch } from './use-scene-search'

interface SceneResultsProps {
  matches: readonly SceneMatch[]
  view: 'list' | 'grid'
  /** The best match is marked, and each tells why it is there. */
  isExplained: boolean
}

type SignalTone = 'keyword' | 'text' | 'visual' | 'palette' | 'top'

const FrameIcon = createIcon(Film, 'FrameIcon')

/**
 * Ten steps of SHOWN_AT_ONCE. The bound is needed because each address keeps its picture in
 * memory.
 */
const MOST_PICTURES = 600

const log = createLogger('CaptionThumbnail')

/** By the path of the picture. */
const addresses = new LruCache<string, string>({
  maxEntries: MOST_PICTURES,
  // Forgetting the string would not free the picture: the browser keeps it until the address is
  // revoked. The cache owns the addresses, so no component revokes one.
  onEvict: (address) => URL.revokeObjectURL(address),
})

const ICONS: Record<SignalTone, IconComponent> = {
  keyword: createIcon(TextSearch, 'KeywordIcon'),
  text: createIcon(Sparkles, 'MeaningIcon'),
  visual: createIcon(Image, 'PictureIcon'),
  palette: createIcon(Palette, 'PaletteIcon'),
  top: createIcon(Award, 'BestIcon'),
}

/**
 * Both the first count and the step: 60, 120, 180.
 */
const SHOWN_AT_ONCE = 60

/** Tab reaches one of the scenes, the arrow keys the others. More come with the scroll. */
export function SceneResults({ matches, view, isExplained }: SceneResultsProps) {
  const translate = useTranslate()
  const [shownCount, setShownCount] = useState(SHOWN_AT_ONCE)
  const [focusedId, setFocusedId] = useState('')
  const shown = matches.slice(0, shownCount)
  // One scene has to keep a tabIndex of 0, or Tab could not enter the list. When the focused scene
  // is no longer shown, as after a new colour, the first one takes its place.
  const currentId = shown.some(({ id }) => id === focusedId) ? focusedId : shown[0]?.id
  return (
    <ul
      className="quobrix-scene-results"
      data-view={view}
      aria-label={translate('sceneBrowser.results')}
      onKeyDown={(event) => moveBetweenTiles(event, '[data-scene]')}
      onScroll={({ currentTarget: { scrollTop, clientHeight, scrollHeight } }) => {
        // True when less than one height of the list is left below the visible part. With a height
        // of 500 and a content of 2000 that begins once scrollTop passes 1000.
        const isNearEnd = scrollTop + 2 * clientHeight > scrollHeight
        // The count may run past the end, since slice stops there: 130 matches end with a count of
        // 180.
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

/**
 * Each round gives the plain text up to the next span and then the marked span. There is one start
 * more than spans, so the last round gives the rest. 'red car at dusk' with the span 4 to 7 has
 * the starts 0 and 7: 'red ', marked 'car', then ' at dusk' without a mark. The spans must be in
 * order and apart, and as the starts are the keys, their ends must differ.
 */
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

/** Why a scene was found. */
function SignalBadge({ tone }: { tone: SignalTone }) {
  const translate = useTranslate()
  const Icon = ICONS[tone]
  return (
    <span
      className="quobrix-signal-badge"
      data-tone={tone}
      data-tooltip={translate(`sceneBrowser.hints.${tone}`)}
    >
      <Icon size={10} />
      {translate(`sceneBrowser.signals.${tone}`)}
    </span>
  )
}

/**
 * Meaning gives at most one tone, that of the higher score, and a tie goes to the text: 0.4 and
 * 0.4 give 'text', 0.3 and 0.5 give 'visual', two missing scores neither.
 */
function signalTones({ signals }: SemanticMatch, isBest: boolean): SignalTone[] {
  const { keywordMatched, textScore = 0, imageScore = 0, colorMatch, paletteDistance } = signals
  // The order here is the order of the badges. Palette is compared with undefined because a
  // distance of 0 is a result, too.
  return [
    ...(isBest ? (['top'] as const) : []),
    ...(keywordMatched ? (['keyword'] as const) : []),
    ...(textScore > 0 && textScore >= imageScore ? (['text'] as const) : []),
    ...(imageScore > textScore ? (['visual'] as const) : []),
    ...(colorMatch !== undefined || paletteDistance !== undefined ? (['palette'] as const) : []),
  ]
}

/** The picture of a described frame, read or made when it comes into view. */
function CaptionThumbnail({ scene }: { scene: SceneEntry }) {
  // The watched span is drawn with or without a picture, so there is something to see before the
  // picture exists.
  const [place, isSeen] = useSeen()
  const source = useCaptionThumbnail(scene, isSeen)
  return (
    <span ref={place} className="quobrix-scene-picture">
      {source ? <img src={source} alt="" draggable={false} /> : <FrameIcon size={16} />}
    </span>
  )
}

function useCaptionThumbnail(scene: SceneEntry, isSeen: boolean): string | null {
  const { mediaId, captionIndex, timeSec, thumbRelPath } = scene
  const [shown, setShown] = useState<{ path: string | undefined; source: string | null } | null>(null)
  useEffect(() => {
    if (!isSeen) return
    // Turns false when the scene changes or leaves, so a slow read cannot put its picture on
    // another frame.
    let isWanted = true
    const read = async () => {
      // A stored path needs only reading; without one the picture is made first, and its path
      // comes from there.
      const path = thumbRelPath ?? (await ensureCaptionThumbnail({ mediaId, captionIndex, timeSec }))
      const source = path && (await captionThumbnailSource(mediaId, path))
      if (isWanted) setShown({ path: thumbRelPath, source })
    }
    // A failure is only logged, and the film icon stays in place of the picture.
    read().catch((error) => log.warn('The picture of a scene could not be read', error))
    return () => {
      isWanted = false
    }
  }, [isSeen, mediaId, captionIndex, timeSec, thumbRelPath])
  // The cache is asked while drawing, so a known picture appears without waiting for the effect or
  // for being seen.
  return (thumbRelPath && addresses.get(thumbRelPath)) ?? shown?.source ?? null
}

/**
 * Gives the cached address or makes one. A missing picture is not remembered, so the next call
 * looks for it again.
 */
async function captionThumbnailSource(mediaId: string, path: string): Promise<string | null> {
  const known = addresses.get(path)
  if (known) return known
  const picture = await readCaptionThumbnail(mediaId, path)
  if (!picture) return null
  const address = URL.createObjectURL(picture)
  addresses.set(path, address)
  return address
}
