/*
 * Draws the small picture of a scene with the state of its build on top. The picture is the best
 * one at hand: the preview of the built scene, else a thumbnail of its material, else an icon for
 * the kind of visual. The state comes from the build record in the plan, combined with whether
 * work on the scene is really going on and with the list of running tasks.
 */
import type { PlanFrame, PlanScene, PlanVisual } from '@quobrix/agent-core/plan/records'
import { Check, Clapperboard, Code, Film, Image, TriangleAlert, UserRound } from 'lucide'
import type { CSSProperties } from 'react'
import { useStore } from '@/base/use-store'
import { TaskListStore } from '@/creation/generation/task-list'
import { PlanPreviewStore } from '@/creation/planner/plan-previews'
import { useIsAtWork } from '@/creation/planner/use-plan'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import type { MediaMetadata } from '@/storage/records'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useThumbnail } from '../media/use-thumbnail'
import './scene-preview.css'

const ReadyIcon = createIcon(Check, 'ReadyIcon')
const FailedIcon = createIcon(TriangleAlert, 'FailedIcon')

/**
 * The Record type demands an icon for each kind of visual, so a new kind fails to compile until it
 * has one here.
 */
const VISUAL_ICONS: Record<PlanVisual['kind'], IconComponent> = {
  footage: createIcon(Film, 'FootageIcon'),
  stock: createIcon(Clapperboard, 'StockIcon'),
  generated: createIcon(Image, 'GeneratedIcon'),
  avatar: createIcon(UserRound, 'PresenterIcon'),
  'code-layer': createIcon(Code, 'GraphicIcon'),
}

/** The scene as it is built, else the material that it is planned with. */
export function ScenePreview({ scene, frame }: { scene: PlanScene; frame: PlanFrame }) {
  const built = useStore(PlanPreviewStore, (state) => state.scenes.get(scene.id)?.url)
  // An asset that the build produced goes before the first one planned. Both may be missing, and
  // then the icon is drawn.
  const material = useMediaMetadataById(scene.build?.previewAssetId ?? scene.visual.assetIds?.[0])
  const Icon = VISUAL_ICONS[scene.visual.kind]
  // A frame of '16:9' becomes 16 and 9, and the ratio of about 1.78 reaches the stylesheet as a
  // custom property.
  const [width, height] = frame.split(':').map(Number) as [number, number]
  const shape = { '--frame-ratio': width / height } as CSSProperties
  return (
    <div className="quobrix-plan-preview" style={shape}>
      {built ? (
        <img src={built} alt="" draggable={false} />
      ) : material ? (
        <MaterialPicture media={material} />
      ) : (
        <Icon size={20} />
      )}
      <SceneState scene={scene} />
    </div>
  )
}

function MaterialPicture({ media }: { media: MediaMetadata }) {
  // Until there is a thumbnail nothing is drawn, not even the icon.
  const thumbnail = useThumbnail(media)
  return thumbnail && <img src={thumbnail} alt="" draggable={false} />
}

function SceneState({ scene }: { scene: PlanScene }) {
  const translate = useTranslate()
  const isAtWork = useIsAtWork([scene])
  const { build } = scene
  const tasks = useStore(TaskListStore, (state) => state.tasks)
  // A scene that was never part of a build has no state to show.
  if (!build) return null
  const { status, progress, taskKey, error } = build
  // Null means that progress is unknown, which differs from 0: 0.426 gives a bar at 43, 0 an empty
  // bar, and null the task's detail text instead, if there is one.
  const percent = progress === undefined ? null : Math.round(progress * 100)
  const detail = tasks.find(({ key }) => key === taskKey)?.detail
  const text = translate(`planner.state.${status}`)
  // The stored status can outlast the work. A scene still marked as queued or making while nobody
  // works on it is shown as stopped, so it does not seem to be running; ready and failed scenes
  // keep their state.
  if (!isAtWork && (status === 'making' || status === 'queued')) {
    return <span className="quobrix-plan-state">{translate('planner.phase.stopped')}</span>
  }
  return (
    <span className="quobrix-plan-state" data-state={status} data-tooltip={error}>
      {status === 'ready' && <ReadyIcon size={12} />}
      {status === 'failed' && <FailedIcon size={12} />}
      <span className={status === 'making' ? 'quobrix-agent-shimmer' : undefined}>{text}</span>
      {status === 'making' && percent !== null && <progress max={100} value={percent} aria-label={text} />}
      {status === 'making' && percent === null && detail && <span data-tooltip="">{detail}</span>}
    </span>
  )
}
