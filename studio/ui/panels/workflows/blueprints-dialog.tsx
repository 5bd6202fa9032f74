/*
 * Shows a dialog with two sets of tiles, the blueprints held in BlueprintStore and the built-in
 * workflows. Opening it asks the store to load its list, and the tiles follow the store's state.
 * Choosing from either set reports the blueprint and closes the dialog; deleting is offered for
 * the stored ones alone and leaves it open.
 */
import { useEffect } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { BlueprintStore } from '@/creation/home/blueprints'
import { builtInWorkflows } from '@/creation/home/workflows'
import type { Blueprint } from '@/creation/records'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { BlueprintTiles } from './blueprint-tiles'
import { Shelf } from './workflow-shelves'
import './blueprints-dialog.css'

const TILE_HEIGHT = 140

interface BlueprintsDialogProps {
  onChoose(blueprint: Blueprint): void
  onClose(): void
}

/** All ways to begin: what the workspace keeps, and what the studio brings along. */
export default function BlueprintsDialog({ onChoose, onClose }: BlueprintsDialogProps) {
  const translate = useTranslate()
  const blueprints = useStore(BlueprintStore, (state) => state.blueprints)
  // The loaded list is not taken from the promise but arrives through the store subscription
  // above, so blueprints already in the store show meanwhile.
  useEffect(() => {
    BlueprintStore.getState().loadList().catch(tellFailure)
  }, [])
  const choose = (blueprint: Blueprint) => {
    onChoose(blueprint)
    onClose()
  }
  const remove = ({ id }: Blueprint) => void BlueprintStore.getState().delete(id).catch(tellFailure)
  // The dialog is open for as long as it is mounted; a request to close goes to the parent, which
  // must unmount it.
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="quobrix-blueprints" aria-describedby={undefined}>
        <DialogHeading title={translate('composer.blueprintsLabel')} />
        {blueprints.length > 0 && (
          <BlueprintTiles blueprints={blueprints} onChoose={choose} onDelete={remove} height={TILE_HEIGHT} />
        )}
        <Shelf label={translate('composer.workflows')}>
          <BlueprintTiles blueprints={builtInWorkflows()} onChoose={choose} height={TILE_HEIGHT} />
        </Shelf>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Loading and deleting are both started without being awaited, so their rejections have to end
 * here to be seen.
 */
function tellFailure(error: Error): void {
  notices.error(errorText(error))
}
