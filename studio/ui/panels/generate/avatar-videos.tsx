/*
 * Lists the account's presenter videos and adds a chosen one to the timeline. The hook loads the
 * list on mount and polls while any entry is running. Once one of them has stopped running, the
 * whole list is fetched again, and the new list either starts the next round of polling or ends
 * it. The component only chooses between the error with a retry, nothing at all, and the list.
 */
import { LoaderCircle, Plus } from 'lucide'
import { useCallback, useEffect, useState } from 'react'
import { requireSafeAddress } from '@/base/hosted-api'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate as translateNow } from '@/base/translate'
import type { AvatarGeneration } from '@/creation/generation/avatar-records'
import { listAvatarGenerations, readAvatarGeneration } from '@/creation/generation/avatar-work'
import { addVideoFromUrl } from '@/storage/library/place-media'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const AddIcon = createIcon(Plus, 'AddIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

const POLL_MS = 5_000

const isRunning = ({ status }: AvatarGeneration) => status === 'in_progress'

/** The account's presenter videos, to be used once more. */
export function AvatarVideos() {
  const translate = useTranslate()
  const { generations, isLoading, error, addingId, addToTimeline, reload } = useAvatarGenerations()
  // Tested before the empty case, because a failed first load leaves the list empty and the error
  // would never be seen.
  if (error) {
    return (
      <div className="quobrix-generate-status" role="alert">
        <p>{error}</p>
        <Button variant="secondary" size="sm" onClick={reload}>
          {translate('editor.generate.retry')}
        </Button>
      </div>
    )
  }
  if (isLoading || generations.length === 0) return null
  return (
    <section className="quobrix-generate-results" aria-label={translate('editor.generate.results')}>
      <h3>{translate('editor.generate.results')}</h3>
      <div className="quobrix-generate-outputs">
        {generations.map((generation) => (
          <div key={generation.id} className="quobrix-generate-output" data-kind="video">
            <div>
              {generation.videoUrl ? (
                <video src={generation.videoUrl} muted playsInline preload="metadata" />
              ) : (
                isRunning(generation) && <BusyIcon className="quobrix-spinning" />
              )}
            </div>
            <footer>
              <Button
                variant="secondary"
                size="xs"
                disabled={!generation.videoUrl || addingId !== null}
                onClick={() => addToTimeline(generation)}
              >
                {addingId === generation.id ? <BusyIcon className="quobrix-spinning" /> : <AddIcon />}
                {translate('editor.generate.add')}
              </Button>
            </footer>
          </div>
        ))}
      </div>
    </section>
  )
}

function useAvatarGenerations() {
  const [generations, setGenerations] = useState<readonly AvatarGeneration[]>([])
  const [isLoading, setLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)
  // Allows one addition at a time: while an id is set, every add button is disabled and the one
  // with this id shows the busy icon.
  const [addingId, setAddingId] = useState<string | null>(null)

  const reload = useCallback(async () => {
    setLoading(true)
    setError(null)
    try {
      setGenerations(await listAvatarGenerations())
    } catch (failure) {
      setError(errorText(failure as Error, translateNow('editor.create.avatar.loadFailed')))
    } finally {
      setLoading(false)
    }
  }, [])
  // The callback has no dependencies and so keeps its identity, which limits this effect to the
  // mount.
  useEffect(() => void reload(), [reload])

  useEffect(() => {
    const running = generations.filter(isRunning)
    if (running.length === 0) return
    const end = new AbortController()
    const timer = setInterval(async () => {
      // A request that fails is no news.
      const states = await Promise.allSettled(running.map(({ id }) => readAvatarGeneration(id, end.signal)))
      // One finished entry is enough. If of three requests one fails, one is still in progress and
      // one has ended, the list is fetched again; without the last, nothing changes until the next
      // tick.
      if (!states.some((state) => state.status === 'fulfilled' && !isRunning(state.value))) return
      // Does not go through reload, which would set isLoading and make the list vanish for a
      // moment. A failed request gives null and keeps the old list.
      const list = await listAvatarGenerations(end.signal).catch(() => null)
      if (list && !end.signal.aborted) setGenerations(list)
    }, POLL_MS)
    // Runs on unmount and also whenever a new list arrives, so a timer never outlives the set of
    // running entries it was made for.
    return () => {
      clearInterval(timer)
      end.abort()
    }
  }, [generations])

  const addToTimeline = async ({ id, videoUrl }: AvatarGeneration) => {
    if (!videoUrl) return
    setAddingId(id)
    try {
      // Stands before the download and inside the try: if it throws, nothing is added and the
      // person gets a notice.
      requireSafeAddress(videoUrl)
      await addVideoFromUrl(videoUrl, 'Avatar')
      notices.success(translateNow('editor.generate.added'))
    } catch (failure) {
      notices.error(errorText(failure as Error, translateNow('editor.generate.addFailed')))
    } finally {
      // Frees the buttons after a failure too.
      setAddingId(null)
    }
  }
  return { generations, isLoading, error, addingId, addToTimeline, reload }
}
