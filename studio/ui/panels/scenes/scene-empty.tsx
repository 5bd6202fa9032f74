/*
 * Fills the place of the results when a scene search has none, with an invitation to analyse, a
 * note that nothing matched, or nothing at all.
 */
import { ScanSearch } from 'lucide'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { analyzeLibrary, useHasVisualMedia } from '../media/analysis-actions'

const ScenesIcon = createIcon(ScanSearch, 'ScenesIcon')

interface SceneEmptyProps {
  hasAnyCaptions: boolean
  /** By words, a colour or one file. */
  isFiltered: boolean
}

/**
 * The order of the checks matters: without any captions the invitation wins even over a typed
 * word, since no other filter could find anything.
 */
export function SceneEmpty({ hasAnyCaptions, isFiltered }: SceneEmptyProps) {
  const translate = useTranslate()
  // Asked on each drawing, though only the invitation needs it, because hooks may not follow an
  // early return.
  const hasVisualMedia = useHasVisualMedia()
  if (!hasAnyCaptions) {
    return (
      <div className="quobrix-scene-empty">
        <ScenesIcon size={24} />
        <h3>{translate('sceneBrowser.empty.noCaptionsTitle')}</h3>
        <p>
          {translate('sceneBrowser.empty.noCaptionsPrefix')}{' '}
          <strong>{translate('sceneBrowser.analyze.title')}</strong>{' '}
          {translate('sceneBrowser.empty.noCaptionsSuffix')}
        </p>
        {hasVisualMedia && (
          <Button variant="secondary" size="xs" onClick={analyzeLibrary}>
            {translate('media.analysis.menu')}
          </Button>
        )}
      </div>
    )
  }
  // An empty list without a filter is no failed search, so the note is left out.
  if (!isFiltered) return null
  return (
    <div className="quobrix-scene-empty">
      <h3>{translate('sceneBrowser.empty.noMatchesTitle')}</h3>
      <p>
        {translate('sceneBrowser.empty.noMatchesPrefix')}{' '}
        <strong>{translate('sceneBrowser.scope.allMedia')}</strong>.
      </p>
    </div>
  )
}
