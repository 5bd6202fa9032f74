/*
 * Puts up a modal question while the store holds a request to create or dissolve a compound clip,
 * and renders nothing otherwise. The kind of the request picks the title, the list of points and
 * the command behind the main button. When clips are bound to those being grouped, a further
 * button lets the user leave them out. The document stays as it is until one of the action buttons
 * is pressed; cancelling only closes the request.
 */
import { useStore } from '@/base/use-store'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { ItemsStore } from '@/document/core/items-store'
import { CompoundRequestStore, dissolveClip } from '@/editing/structure/compound-requests'
import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'

const MOST_NAMES = 6

/** Tells what a compound clip, or its end, changes about the picture and the sound, before it does. */
export function CompoundDialog() {
  const translate = useTranslate()
  const { request, close } = useStore(CompoundRequestStore, (state) => state)
  if (!request) return null
  // Closes first, then acts. The action still has its ids after that, because it captured the
  // request of this render and does not read the store again.
  const run = (action: () => void) => () => {
    close()
    action()
  }
  const isCreated = request.kind === 'create'
  // Empty for a dissolve request, which alone hides the description and keeps the label of the
  // main button on the plain action.
  const boundIds = isCreated ? request.boundIds : []
  const points = isCreated
    ? request.changes.map((change) => `timeline.compound.create.${change}` as const)
    : request.losses.map((loss) => `timeline.compound.dissolve.${loss}` as const)
  const { itemById } = ItemsStore.getState()
  // A clip that is gone from the store, or has no label, is named by its id.
  const names = boundIds.map((id) => itemById.get(id)?.label ?? id)
  // Eight names give the first six and an ellipsis, six give just the six; the count in the
  // message is still the full number.
  const shownNames = [...names.slice(0, MOST_NAMES), ...(names.length > MOST_NAMES ? ['…'] : [])].join(', ')
  return (
    <Dialog open onOpenChange={(open) => !open && close()}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>{translate(`timeline.compound.${request.kind}.title`)}</DialogTitle>
          {boundIds.length > 0 && (
            <DialogDescription>
              {translate('timeline.compound.create.bound', { count: boundIds.length, names: shownNames })}
            </DialogDescription>
          )}
        </DialogHeader>
        {points.length > 0 && (
          <div>
            <p>
              {translate(
                isCreated ? 'timeline.compound.create.changes' : 'timeline.compound.dissolve.losses',
              )}
            </p>
            <ul>
              {points.map((point) => (
                <li key={point}>{translate(point)}</li>
              ))}
            </ul>
          </div>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={close}>
            {translate('common.cancel')}
          </Button>
          {boundIds.length > 0 && isCreated && (
            <Button variant="secondary" onClick={run(() => createCompoundClip(undefined, request.itemIds))}>
              {translate('timeline.compound.create.without')}
            </Button>
          )}
          <Button
            onClick={run(() => {
              // With nothing bound the spread adds nothing, so this one button serves both plain
              // creation and taking the bound clips along.
              if (isCreated) createCompoundClip(undefined, [...request.itemIds, ...boundIds])
              else dissolveClip(request.itemId)
            })}
          >
            {translate(
              boundIds.length > 0
                ? 'timeline.compound.create.takeAlong'
                : `timeline.compound.${request.kind}.action`,
            )}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
