/*
 * Loads the presenters on mount and again at each call from `subscribePresenters` or of `reload`.
 * Requests are numbered through `latest`, and an answer counts only if no newer request has begun.
 * A failure becomes an error state just when there is no list to keep showing.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { apiErrorMessage } from '@/base/hosted-api'
import { translate } from '@/base/translate'
import { listPresenters, type Presenter, subscribePresenters } from '@/creation/generation/presenters'

type ActorsState =
  { kind: 'loading' } | { kind: 'ready'; actors: readonly Presenter[] } | { kind: 'error'; message: string }

/** The presenters that the account can use, read anew when it gets another. A list that is shown stays. */
export function useActors(): { state: ActorsState; reload(): Promise<void> } {
  const [state, setState] = useState<ActorsState>({ kind: 'loading' })
  const latest = useRef(0)
  const reload = useCallback(async () => {
    // If request 1 answers after request 2 was sent, 1 no longer equals `latest.current` and its
    // answer is dropped.
    const request = ++latest.current
    setState((shown) => (shown.kind === 'ready' ? shown : { kind: 'loading' }))
    try {
      const actors = await listPresenters()
      if (request === latest.current) setState({ kind: 'ready', actors })
    } catch (error) {
      if (request !== latest.current) return
      const message = apiErrorMessage(error, translate('editor.create.avatar.actorsFailed'))
      setState((shown) => (shown.kind === 'ready' ? shown : { kind: 'error', message }))
    }
  }, [])
  useEffect(() => {
    void reload()
    const unsubscribe = subscribePresenters(reload)
    return () => {
      // Outdates the request under way, so that nothing is set after unmount.
      latest.current++
      unsubscribe()
    }
  }, [reload])
  return { state, reload }
}
