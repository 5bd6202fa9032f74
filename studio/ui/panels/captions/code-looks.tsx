/*
 * Offers a button for each caption look template and, on a click, has a graphic scene draw the
 * given lines in that look. The click goes through apply, which disables the buttons, to
 * drawByLook, which builds the scene, stores it as a revision of the current project and then
 * attaches it to the lines. Which button is pressed is not kept as state here: currentLookOf
 * derives it from the items in the store, so it follows the document.
 */
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { captionStyleName } from '@/locales/catalogue-names'
import { storeGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import type { CaptionLines } from '@/text/captions/caption-looks'
import { attachCaptionScenes } from '@/text/captions/commands'
import { buildCaptionLookScene, captionLookTemplates } from '@/text/captions/look-templates'
import { readSceneFonts } from '@/text/fonts/scene-fonts'
import { useTranslate } from '@/ui/kit/use-translate'

/** Looks that a graphic draws from the words, in place of the captions. */
export function CodeLooks({ lines }: { lines: readonly CaptionLines[] }) {
  const translate = useTranslate()
  const [isBusy, setBusy] = useState(false)
  const currentId = useStore(ItemsStore, ({ items }) => currentLookOf(items, lines))
  // A failure ends here as a notice. Because setBusy(false) stands behind the catch, the buttons
  // come back after a failed look as well as after a finished one.
  const apply = async (id: string, label: string) => {
    setBusy(true)
    try {
      await drawByLook(id, label, lines)
    } catch (error) {
      notices.error(translate('captionEditor.lookFailed'), { description: errorText(error as Error) })
    }
    setBusy(false)
  }
  const title = translate('captionEditor.animatedStyles')
  return (
    <section aria-label={title}>
      <header>
        <h3>{title}</h3>
      </header>
      <div className="quobrix-caption-code-looks">
        {captionLookTemplates.map(({ id, ...look }) => {
          const label = captionStyleName({ id, ...look })
          return (
            <button
              key={id}
              type="button"
              className="quobrix-segmented-item"
              aria-pressed={id === currentId}
              disabled={isBusy}
              onClick={() => apply(id, label)}
            >
              {label}
            </button>
          )
        })}
      </div>
    </section>
  )
}

/** The look that draws the first of the lines. */
function currentLookOf(
  items: ReturnType<typeof ItemsStore.getState>['items'],
  [first]: readonly CaptionLines[],
): string | undefined {
  // Only the first cue of the first line is looked up, so lines drawn by several looks show the
  // look of the first. A graphic without captionLook does not match even when there are no lines
  // and both caption ids are undefined, since the chain on cueIds then gives undefined.
  const graphic = items.find(
    (item) =>
      item.type === 'graphic' &&
      item.captionLook?.captionId === first?.captionId &&
      item.captionLook?.cueIds.includes(first?.cueIds[0] ?? ''),
  )
  // The type is tested again because the check inside the callback does not narrow what find
  // returns.
  return graphic?.type === 'graphic' ? graphic.captionLook?.look : undefined
}

/** One undo step, whatever the number of clips. */
async function drawByLook(look: string, label: string, lines: readonly CaptionLines[]): Promise<void> {
  const { currentProject } = CurrentProjectStore.getState()
  // Without an open project nothing is stored or attached, and no notice appears, as this path
  // does not throw.
  if (!currentProject) return
  const canvas = openTimelineCanvas()
  const source = buildCaptionLookScene(look, canvas, canvas.fps)
  // The revision must be stored before the lines can refer to it. If reading the fonts or storing
  // fails, the error leaves this function here and attachCaptionScenes is not reached.
  const scene = await storeGraphicSceneRevision(currentProject.id, source, await readSceneFonts(source.fonts))
  attachCaptionScenes(lines, { look, scene, label })
}
