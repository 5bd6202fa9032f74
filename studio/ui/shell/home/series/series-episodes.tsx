/*
 * Shows the episodes of a series as a grid of cards that grows by a page at a time. A card links
 * to the editor of its project and has a menu that detaches the episode from the series. Detaching
 * changes the series record, and a notice reports how it ended. The card isn't removed by hand: it
 * goes away once the parent passes a list without that episode.
 */
import { Link } from '@tanstack/react-router'
import { Ellipsis, Film } from 'lucide'
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { removeEpisode, type SeriesRecord } from '@/creation/series/series-record'
import { updateSeriesRecord } from '@/creation/series/series-store'
import type { ProjectSummary } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useSeen } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { useProjectThumbnail } from '../project-thumbnail'
import { formatRelativeTime } from '../relative-time'
import type { LiveEpisode } from './live-series'
import '../project-card.css'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const EpisodeIcon = createIcon(Film, 'EpisodeIcon')

/**
 * The number of cards shown at first and added with each press: of 50 episodes the grid shows 24,
 * then 48, then all 50, and the button goes away.
 */
const PAGE = 24

export function SeriesEpisodes({
  series,
  episodes,
}: {
  series: SeriesRecord
  /**
   * Shown in the order given. The count in the heading is its full length, however many cards are
   * visible.
   */
  episodes: readonly LiveEpisode[]
}) {
  const translate = useTranslate()
  const [shownCount, setShownCount] = useState(PAGE)
  return (
    <section className="quobrix-series-section" aria-labelledby="series-episodes">
      <h2 id="series-episodes">
        {translate('series.page.episodes')} <small>{episodes.length}</small>
      </h2>
      {episodes.length === 0 ? (
        <p role="status">{translate('series.page.noEpisodes')}</p>
      ) : (
        <ul className="quobrix-projects-grid" aria-labelledby="series-episodes">
          {episodes.slice(0, shownCount).map((episode) => (
            <li key={episode.projectId}>
              <EpisodeCard episode={episode} onDetach={() => void detachEpisode(series, episode)} />
            </li>
          ))}
        </ul>
      )}
      {episodes.length > shownCount && (
        <Button variant="secondary" size="sm" onClick={() => setShownCount(shownCount + PAGE)}>
          {translate('series.page.showMore')}
        </Button>
      )}
    </section>
  )
}

function EpisodeCard({ episode, onDetach }: { episode: LiveEpisode; onDetach(): void }) {
  const translate = useTranslate()
  // The hook gives a ref for the article and a flag. Until the flag is set the card shows a plain
  // icon, so a long list doesn't ask for all its thumbnails at once.
  const [card, isSeen] = useSeen()
  const { projectId, number, title, project, isDraft } = episode
  // This is the numbered label of the episode, used under the picture and for the menu button. The
  // link is named after the episode's title instead.
  const name = translate('series.page.episode', { number })
  return (
    <article ref={card} className="quobrix-project-card" data-view="episode">
      <Link
        to="/editor/$projectId"
        params={{ projectId }}
        className="quobrix-project-open"
        aria-label={translate('projects.openNamed', { name: title })}
        draggable={false}
      >
        <span className="quobrix-project-picture">
          {isSeen ? <EpisodePoster project={project} /> : <EpisodeIcon />}
        </span>
        <strong data-tooltip="">
          <bdi>{title}</bdi>
        </strong>
      </Link>
      <small>
        <span>{name}</span>
        <span>{isDraft ? translate('series.page.draft') : formatRelativeTime(project.updatedAt)}</span>
      </small>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            className="quobrix-project-menu"
            variant="secondary"
            size="icon-xs"
            aria-label={translate('series.table.actionsOf', { name })}
          >
            <MoreIcon />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={onDetach}>{translate('series.page.detach')}</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </article>
  )
}

/**
 * Kept apart from the card because a hook can't be skipped, but a component can be left out:
 * useProjectThumbnail runs only for cards that render a poster. The icon fills the place while
 * there is no address.
 */
function EpisodePoster({ project }: { project: ProjectSummary }) {
  const address = useProjectThumbnail(project)
  return address ? <img src={address} alt="" draggable={false} /> : <EpisodeIcon />
}

/**
 * Takes the episode out of the series record and leaves the project itself alone. It handles its
 * own failures, so the card can start it with `void` and leave no rejection unhandled. It uses the
 * imported `translate`, as a plain function can't call the useTranslate hook.
 */
async function detachEpisode(series: SeriesRecord, { projectId, number }: LiveEpisode): Promise<void> {
  try {
    // The change is applied to the record that updateSeriesRecord passes in, because `series`
    // comes from a render and may be older.
    await updateSeriesRecord(series.id, (record) => removeEpisode(record, projectId, Date.now()))
    // The number comes from the episode as it was shown on the card, since by now it has been
    // taken out of the record.
    notices.success(translate('series.page.detached', { number, name: series.name }), {
      description: translate('series.page.detachedText'),
    })
  } catch (error) {
    notices.error(translate('series.page.detachFailed'), { description: errorText(error as Error) })
  }
}
