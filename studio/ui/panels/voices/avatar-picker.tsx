import { UserRoundPlus } from 'lucide'
import { lazy, type ReactNode, Suspense, useState } from 'react'
import type { Presenter } from '@/creation/generation/presenters'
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
import { useTranslate } from '@/ui/kit/use-translate'
import { Portrait } from './portrait'
import { useActors } from './use-actors'

const ActorUploadDialog = lazy(() => import('./actor-upload-dialog'))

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
  const [isUploading, setUploading] = useState(false)
  return (
    <>
      <DropdownMenu open={open && !isUploading} onOpenChange={onOpenChange}>
        <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="quobrix-presenters">
          <PresenterRows selectedId={selectedId} onPick={onPick} onAdd={() => setUploading(true)} />
        </DropdownMenuContent>
      </DropdownMenu>
      <Suspense>
        {isUploading && (
          <ActorUploadDialog
            onClose={() => setUploading(false)}
            onCreated={(presenter) => {
              onPick(presenter)
              setUploading(false)
              onOpenChange(false)
            }}
          />
        )}
      </Suspense>
    </>
  )
}

function PresenterRows(props: Pick<AvatarPickerProps, 'selectedId' | 'onPick'> & { onAdd(): void }) {
  const { selectedId, onPick, onAdd } = props
  const translate = useTranslate()
  const { state, reload } = useActors()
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
