/*
 * Shows the settings of one camera: its kind, lens, film, orbit rig and depth of field. Values in
 * the catalogue have rows that take the clip's id and the property names, while plain options go
 * through one `set` function to the camera command. The rows for focus, iris and highlights appear
 * only while the live depth of field is on, and those for the point of interest only for a
 * two-node camera.
 */
import { IRIS_SHAPES } from '@quobrix/agent-core/catalogue/discrete-properties'
import { notices } from '@/base/notices'
import type { TextIn } from '@/base/translate'
import { PlaybackStore } from '@/document/core/playback-store'
import type { CameraItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { addOrbitNull, type CameraRequest, setCamera } from '@/scene3d/commands/cameras'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow } from '../choice-rows'
import { useLiveValues } from '../live-values'
import { PlainNumberRow } from '../plain-number-row'
import { PropertyRow, PropertySection } from '../property-rows'
import { SteppedChoiceRow, SteppedSwitchRow } from '../stepped-rows'

/**
 * The values double as the ends of translation keys, as in `kinds.two-node`, so a new one needs a
 * text as well.
 */
const KINDS = ['two-node', 'one-node'] as const
const MEASURES = ['horizontal', 'vertical', 'diagonal'] as const
const POINT_OF_INTEREST = ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ']
/**
 * These rows stand above the iris shape, and those of the two lists below stand under it, which is
 * why the three aren't one list.
 */
const FOCUS = ['focusDistance', 'aperture', 'blurLevel']
const IRIS = ['irisRotation', 'irisRoundness', 'irisAspectRatio', 'irisDiffractionFringe']
const HIGHLIGHTS = ['highlightGain', 'highlightThreshold', 'highlightSaturation']

export function CameraSection({ item }: { item: CameraItem }) {
  const translate = useTranslate()
  // The shared rows take lists of clips, though this section shows a single camera.
  const itemIds = [item.id]
  // Read as a live value, not from `item.camera`, because the switch below is a stepped property.
  // The rows under it ask for exactly `true`, so an undefined value hides them.
  const [isFocused] = useLiveValues(itemIds, 'depthOfField')
  // A camera that stores no measure is shown as measured horizontally.
  const { kind, measureFilmSize = 'horizontal' } = item.camera
  // Film size doesn't pass through here: its row patches the camera record itself and copies the
  // other fields, so they survive. The depth of field switch sends a focus distance along, the
  // stored one or else the zoom: with a zoom of 1800 and none stored, it sends 1800.
  const set = (options: CameraRequest) => setCamera(item.id, options, openTimelineCanvas())
  const textOf = (key: TextIn<'scene3d.camera'>) => translate(`scene3d.camera.${key}`)
  return (
    <PropertySection title={translate('editor.propertiesSidebar.kind.camera')}>
      <ChoiceRow
        label={textOf('kind')}
        value={kind}
        options={KINDS.map((value) => [value, textOf(`kinds.${value}`)])}
        onChange={(next) => set({ kind: next })}
      />
      {kind === 'two-node' && <CatalogueRows itemIds={itemIds} properties={POINT_OF_INTEREST} />}
      <CatalogueRows itemIds={itemIds} properties={['zoom']} />
      <PlainNumberRow
        items={[item]}
        label={textOf('filmSize')}
        unit="mm"
        min={1}
        max={100}
        command="SET_CAMERA"
        read={({ camera }) => camera.filmSize ?? 36}
        patchOf={({ camera }, filmSize) => ({ camera: { ...camera, filmSize } })}
      />
      <ChoiceRow
        label={textOf('measure')}
        value={measureFilmSize}
        options={MEASURES.map((value) => [value, textOf(`measures.${value}`)])}
        onChange={(next) => set({ measureFilmSize: next })}
      />
      <PropertyRow label={textOf('rig')} tooltip={textOf('orbitNullHint')}>
        <Button
          variant="secondary"
          size="xs"
          disabled={item.transformParent !== undefined}
          onClick={() => {
            // Read at the click and not through a hook, so the section needn't render again for
            // each frame of playback. A string as the result means that no null was added. The
            // button is disabled for a camera that already has a transform parent.
            const frame = PlaybackStore.getState().currentFrame
            const added = addOrbitNull({ cameraItemId: item.id, frame, canvas: openTimelineCanvas() })
            if (typeof added === 'string') notices.error(textOf('orbitNullRefused'))
          }}
        >
          {textOf('addOrbitNull')}
        </Button>
      </PropertyRow>
      <SteppedSwitchRow
        itemIds={itemIds}
        property="depthOfField"
        label={keyframePropertyLabel('depthOfField')}
        onStore={(depthOfField) =>
          set({ depthOfField, focusDistance: item.camera.focusDistance ?? item.camera.zoom })
        }
      />
      {isFocused === true && (
        <>
          <CatalogueRows itemIds={itemIds} properties={FOCUS} />
          <SteppedChoiceRow
            itemIds={itemIds}
            property="irisShape"
            label={keyframePropertyLabel('irisShape')}
            fallback="fast-rectangle"
            options={IRIS_SHAPES.map((value) => [value, textOf(`irisShapes.${value}`)])}
          />
          <CatalogueRows itemIds={itemIds} properties={[...IRIS, ...HIGHLIGHTS]} />
        </>
      )}
    </PropertySection>
  )
}
