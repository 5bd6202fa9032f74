/*
 * Offers the presenters in a dropdown menu and opens the upload dialog for a new one. The caller
 * owns whether the menu is open; this code only adds that it is hidden while the dialog is up. The
 * rows read the list through a hook that reloads when the set of presenters changes and drops
 * outdated answers. A presenter picked from the list and one just created reach the caller through
 * the same callback.
 */
import { UserRoundPlus } from 'lucide'
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { listPresenters, type Presenter, subscribePresenters } from '@/creation/generation/presenters'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { Portrait } from './portrait'

/**
 * The list exists only in the 'ready' state and the message only in 'error', so the kind has to be
 * checked before either is read.
 */
type ActorsState =
  { kind: 'loading' } | { kind: 'ready'; actors: readonly Presenter[] } | { kind: 'error'; message: string }

/**
 * The dialog's code is loaded through a dynamic import, apart from the menu's.
 */
const ActorUploadDialog = lazyPart(async () => (await import('./actor-upload-dialog')).default)

const NewIcon = createIcon(UserRoundPlus, 'NewPresenterIcon')

interface AvatarPickerProps {
  open: boolean
  onOpenChange(open: boolean): void
  selectedId: string | undefined
  onPick(presenter: Presenter): void
  /** What opens it. */
  children: ReactNode
}

/** The presenters of the service and of the account, with a way to a new one. */
export function AvatarPicker({ open, onOpenChange, selectedId, onPick, children }: AvatarPickerProps) {
  // While this is set the menu stays hidden even if the caller still has it open. Cancelling the
  // upload lets the caller's value decide again.
  const [isUploading, setUploading] = useState(false)
  return (
    <>
      <DropdownMenu open={open && !isUploading} onOpenChange={onOpenChange}>
        <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="quobrix-presenters">
          <PresenterRows selectedId={selectedId} onPick={onPick} onAdd={() => setUploading(true)} />
        </DropdownMenuContent>
      </DropdownMenu>
      {isUploading && (
        <ActorUploadDialog
          onClose={() => setUploading(false)}
          onCreated={(presenter) => {
            onPick(presenter)
            setUploading(false)
            // Without this the menu would show again after the dialog if the caller still had it
            // open.
            onOpenChange(false)
          }}
        />
      )}
    </>
  )
}

function PresenterRows(props: Pick<AvatarPickerProps, 'selectedId' | 'onPick'> & { onAdd(): void }) {
  const { selectedId, onPick, onAdd } = props
  const translate = useTranslate()
  const { state, reload } = useActors()
  // Preventing the default asks the menu to stay open on this choice, so that the outcome of the
  // new attempt can be seen in it.
  const retry = (event: Event) => {
    event.preventDefault()
    void reload()
  }
  return (
    <>
      <DropdownMenuLabel>{translate('quickTools.fields.presenter')}</DropdownMenuLabel>
      {state.kind === 'loading' && (
        <DropdownMenuItem disabled>{translate('editor.create.avatar.loadingActors')}</DropdownMenuItem>
      )}
      {state.kind === 'error' && (
        <DropdownMenuItem onSelect={retry}>
          {state.message} {translate('editor.generate.retry')}
        </DropdownMenuItem>
      )}
      {state.kind === 'ready' && (
        <DropdownMenuRadioGroup value={selectedId ?? ''}>
          {state.actors.map((actor) => (
            <DropdownMenuRadioItem key={actor.id} value={actor.id} onSelect={() => onPick(actor)}>
              <Portrait image={actor.image} />
              {actor.name}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      )}
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={onAdd}>
        <NewIcon />
        {translate('editor.create.avatar.newPresenter')}
      </DropdownMenuItem>
    </>
  )
}

/** The presenters that the account can use, read anew when it gets another. A list that is shown stays. */
function useActors(): { state: ActorsState; reload(): Promise<void> } {
  const [state, setState] = useState<ActorsState>({ kind: 'loading' })
  // Number of the newest request. If request 1 answers after request 2 has started, 1 no longer
  // equals 2 and its answer is dropped.
  const latest = useRef(0)
  const reload = useCallback(async () => {
    const request = ++latest.current
    // A reload leaves a shown list in place, while an earlier error gives way to the loading row.
    setState((shown) => (shown.kind === 'ready' ? shown : { kind: 'loading' }))
    try {
      const actors = await listPresenters()
      if (request === latest.current) setState({ kind: 'ready', actors })
    } catch (error) {
      if (request !== latest.current) return
      // This translate is the imported function and not the hook's, so reload needs no
      // dependencies and keeps its identity.
      const message = errorText(error as Error, translate('editor.create.avatar.actorsFailed'))
      // A failed reload does not replace a list that is already shown; the message appears only
      // when there is none.
      setState((shown) => (shown.kind === 'ready' ? shown : { kind: 'error', message }))
    }
  }, [])
  useEffect(() => {
    void reload()
    const unsubscribe = subscribePresenters(reload)
    return () => {
      // Makes the running request outdated, so that its answer sets no state after the cleanup.
      latest.current++
      unsubscribe()
    }
  }, [reload])
  return { state, reload }
}
