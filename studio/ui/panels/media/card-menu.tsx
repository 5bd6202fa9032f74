/*
 * Builds the menu of a media card. A card whose media is broken offers to relink it in place of
 * opening, placing, replacing and processing; organising, information and deletion remain for
 * both. WorkGroups decides from the kind of the media and the status in the stores which work to
 * offer, Group leaves out a heading with nothing below it, and Item runs the chosen action and
 * turns its failure into a notice. Some entries act on the one card and others on the whole
 * selection, so media and targets travel together.
 */
import { LoaderCircle } from 'lucide'
import type { ReactNode } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { type TextIn, translateOr } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { upscaleVariantsOf } from '@/local-ai/upscale/published-networks'
import { isTraceablePicture } from '@/render/shapes/convertible-layers'
import { clipsPlaying } from '@/storage/library/media-clips'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { hostedAccount } from '@/storage/session'
import { resolveCaptionTargetClips } from '@/text/speech/transcript-attachment'
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { openPictureAction, PICTURE_ACTIONS } from '../generate/open-generate-panel'
import { openSourceMonitor } from '../source/open-source-monitor'
import { TranscriptionWorkStore } from '../speech/transcription-work'
import { analyzeTargets } from './analysis-actions'
import { canMakeProxy, deleteProxies, deleteTranscripts, makeProxies } from './card-actions'
import { canHoldSubtitles, EmbeddedSubtitlePickerStore, extractEmbeddedSubtitles } from './embedded-subtitles'
import { placeAtPlayhead, toDroppedMedia } from './place-at-playhead'
import { relinkMedia } from './relink'
import { traceWithNotice } from './trace-notice'

const SpinnerIcon = createIcon(LoaderCircle, 'SpinnerIcon')

const INTERPOLATION_FACTORS = [2, 4]
/**
 * Loaded when an entry is chosen, so opening the menu does not fetch the code for interpolation or
 * upscaling.
 */
const interpolation = () => import('@/media/interpolation/interpolate-media')
const upscaling = () => import('@/local-ai/upscale/upscale-media')

/**
 * The media is the card that was opened, and the targets are what the entries for a selection act
 * on. The callbacks leave organising, information, replacement and deletion to the owner of the
 * card.
 */
interface CardMenuProps {
  media: MediaMetadata
  /** The card alone, or the selection that it belongs to. */
  targets: readonly MediaMetadata[]
  onShowInfo(): void
  onOrganize(): void
  onReplace(): void
  onDelete(): void
  /** After a dialog. */
  returnFocus(event: Event): void
}

/** What can be done with an asset; work that its kind does not allow is not offered. */
export function CardMenu(props: CardMenuProps) {
  const { media, targets, onShowInfo, onOrganize, onReplace, onDelete, returnFocus } = props
  const translate = useTranslate()
  // Holds the details of the breakage rather than a boolean. Its reason decides whether the entry
  // asks for permission or for the location of the file.
  const isBroken = useStore(MediaLibraryStore, (state) => state.brokenMediaInfo[media.id])
  return (
    <>
      {isBroken ? (
        <Item onSelect={() => relinkMedia(media)}>
          {isBroken.reason === 'permission_denied'
            ? translate('media.relink.allow')
            : translate('media.relink.locate')}
        </Item>
      ) : (
        <>
          <Item onSelect={() => openSourceMonitor(media.id)}>{translate('preview.source.open')}</Item>
          {toDroppedMedia(targets).length > 0 && (
            <Item onSelect={() => placeAtPlayhead(toDroppedMedia(targets))}>
              {translate('media.card.place')}
            </Item>
          )}
          {isReplaceable(media) && <Item onSelect={onReplace}>{translate('media.card.replace')}</Item>}
          <DropdownMenuSeparator />
          <WorkGroups media={media} targets={targets} returnFocus={returnFocus} />
        </>
      )}
      <Item onSelect={onOrganize}>{translate('media.organization.menu')}</Item>
      <Item onSelect={onShowInfo}>{translate('media.info.show')}</Item>
      <DropdownMenuSeparator />
      <Item variant="destructive" onSelect={onDelete}>
        {translate('media.delete.menu', {
          count: targets.length,
        })}
      </Item>
    </>
  )
}

/**
 * Replacement is offered only while at least one clip plays the media. The clips are looked up
 * during the render and not subscribed to.
 */
function isReplaceable({ id, mimeType }: MediaMetadata): boolean {
  const kind = kindOfMimeType(mimeType)
  return (kind === 'video' || kind === 'audio' || kind === 'image') && clipsPlaying(id).length > 0
}

/**
 * The selectors below return booleans, so the menu renders again when an answer flips and not with
 * each step of progress. Proxies, the deletion of transcripts and the analysis take all targets;
 * transcription, captions, interpolation, upscaling, tracing and the picture actions take the one
 * card.
 */
function WorkGroups({
  media,
  targets,
  returnFocus,
}: Pick<CardMenuProps, 'media' | 'targets' | 'returnFocus'>) {
  const translate = useTranslate()
  const { id, mimeType, audioCodec } = media
  // Only what the menu shows: work that runs tells of its progress many times a second.
  const hasProxy = useStore(MediaLibraryStore, (state) =>
    targets.some((target) => state.proxyStatus[target.id] === 'ready'),
  )
  // True when a single target has a transcript, which is enough to offer deletion:
  // deleteTranscripts passes over the targets without one.
  const hasTranscript = useStore(MediaLibraryStore, (state) =>
    targets.some((target) => state.transcriptStatus[target.id] === 'ready'),
  )
  // While this holds, the entry to cancel takes the place of the submenu of factors, so a second
  // run cannot be started from here. Upscaling works the same way.
  const isInterpolating = useStore(
    MediaLibraryStore,
    (state) => state.interpolationStatus[id] === 'generating',
  )
  const isUpscaling = useStore(MediaLibraryStore, (state) => state.upscaleStatus[id] === 'generating')
  // Concerns this card alone and hides the analysis entry, whereas an analysis running anywhere in
  // the library leaves it visible but disabled.
  const isTagging = useStore(MediaLibraryStore, (state) => state.taggingMediaIds.has(id))
  // Reduced to a boolean because the progress itself changes throughout a run.
  const isAnalyzing = useStore(MediaLibraryStore, (state) => state.analysisProgress !== null)
  const kind = kindOfMimeType(mimeType)
  // A video counts as having sound only when its audio codec is known; an audio file needs no such
  // proof.
  const hasSound = kind === 'audio' || (kind === 'video' && audioCodec !== undefined)
  // The clips that captions would be made for. With none, the entry for captions is left out even
  // if the media has sound.
  const captionClipIds = resolveCaptionTargetClips(id).map((clip) => clip.id)
  const text = (name: TextIn<'media.card'>) => translate(`media.card.${name}`)
  // An empty list hides the whole group for upscaling. A variant without a translation is shown
  // under its own name.
  const upscaleVariants = upscaleVariantsOf(media)

  // Each condition below yields false or an element, and Group relies on this to tell whether it
  // has any entry. A component that rendered null would still count as one.
  return (
    <>
      <Group title={text('menuProxy')}>
        {targets.some(canMakeProxy) && (
          <Item onSelect={() => makeProxies(targets)}>{text('generateProxy')}</Item>
        )}
        {hasProxy && (
          <Item variant="destructive" onSelect={() => deleteProxies(targets)}>
            {text('deleteProxy')}
          </Item>
        )}
      </Group>
      <Group title={text('menuTranscript')}>
        {hasSound && (
          <Item onSelect={() => TranscriptionWorkStore.getState().open({ mediaIds: [id] })}>
            {text(hasTranscript ? 'refreshTranscript' : 'generateTranscript')}
          </Item>
        )}
        {hasTranscript && (
          <Item variant="destructive" onSelect={() => deleteTranscripts(targets)}>
            {text('deleteTranscript')}
          </Item>
        )}
      </Group>
      <Group title={text('menuCaptions')}>
        {hasSound && captionClipIds.length > 0 && (
          <Item onSelect={() => TranscriptionWorkStore.getState().open({ clipIds: captionClipIds })}>
            {translate('transcript.generate')}
          </Item>
        )}
        {canHoldSubtitles(media) && <SubtitleItem media={media} returnFocus={returnFocus} />}
      </Group>
      <Group title={text('menuInterpolation')}>
        {kind === 'video' &&
          (isInterpolating ? (
            <Item
              variant="destructive"
              onSelect={async () => (await interpolation()).cancelInterpolation(id)}
            >
              {text('cancelInterpolation')}
            </Item>
          ) : (
            <DropdownMenuSub>
              <DropdownMenuSubTrigger>{text('interpolateFrames')}</DropdownMenuSubTrigger>
              <DropdownMenuSubContent>
                {INTERPOLATION_FACTORS.map((factor) => (
                  <Item
                    key={factor}
                    onSelect={async () => (await interpolation()).interpolateMedia(id, factor)}
                  >
                    {translate('media.card.interpolateFactor', { factor })}
                  </Item>
                ))}
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          ))}
      </Group>
      <Group title={text('menuUpscale')}>
        {upscaleVariants.length > 0 &&
          (isUpscaling ? (
            <Item variant="destructive" onSelect={async () => (await upscaling()).cancelUpscale(id)}>
              {text('cancelUpscale')}
            </Item>
          ) : (
            <DropdownMenuSub>
              <DropdownMenuSubTrigger>
                {text(kind === 'image' ? 'upscalePicture' : 'upscaleVideo')}
              </DropdownMenuSubTrigger>
              <DropdownMenuSubContent>
                {upscaleVariants.map((variant) => (
                  <Item key={variant} onSelect={async () => (await upscaling()).upscaleMedia(id, variant)}>
                    {translateOr(`media.card.upscaleVariant.${variant}`, variant)}
                  </Item>
                ))}
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          ))}
      </Group>
      <Group title={text('menuAi')}>
        {(kind === 'video' || kind === 'image') && !isTagging && (
          <Item disabled={isAnalyzing} onSelect={() => analyzeTargets(targets)}>
            {text('analyze')}
          </Item>
        )}
      </Group>
      <Group title={translate('media.card.menuPicture')}>
        {isTraceablePicture(id) && (
          <Item onSelect={() => traceWithNotice({ mediaId: id })}>{translate('media.card.trace')}</Item>
        )}
      </Group>
      <Group title={translate('editor.generate.actions.menu')}>
        {hostedAccount() &&
          kind === 'image' &&
          PICTURE_ACTIONS.map((action) => (
            <Item key={action} onSelect={() => openPictureAction(action, id)}>
              {translate(`editor.generate.actions.${action}`)}
            </Item>
          ))}
      </Group>
    </>
  )
}

function SubtitleItem({ media, returnFocus }: Pick<CardMenuProps, 'media' | 'returnFocus'>) {
  const translate = useTranslate()
  // Compares inside the selector, so only the card whose extraction starts or ends renders again.
  // Its entry is disabled meanwhile and shows a spinner.
  const isExtracting = useStore(EmbeddedSubtitlePickerStore, (state) => state.extractingId === media.id)
  return (
    <Item disabled={isExtracting} onSelect={() => extractEmbeddedSubtitles(media, returnFocus)}>
      {translate('media.card.extractEmbeddedSubtitles')}
      {isExtracting && <SpinnerIcon className="quobrix-spinning" />}
    </Item>
  )
}

/** Without an entry there is no group. */
function Group({ title, children }: { title: string; children: ReactNode }) {
  // React passes a lone child as itself and several as an array, so both are brought to one form
  // before the test.
  const entries = Array.isArray(children) ? children : [children]
  // Conditions that failed arrive as false. With [false, false] nothing is drawn, not even the
  // separator; with [false, element] the group appears.
  if (!entries.some(Boolean)) return null
  return (
    <>
      <DropdownMenuLabel>{title}</DropdownMenuLabel>
      {children}
      <DropdownMenuSeparator />
    </>
  )
}

/**
 * The common entry of this menu, through which actions report their errors. Callers can pass a
 * plain or an async function and need no catch of their own.
 */
function Item({
  variant,
  disabled,
  onSelect,
  children,
}: {
  variant?: 'destructive'
  disabled?: boolean
  /**
   * The result is ignored, but a promise must be returned for its failure to be noticed; work
   * started without returning it would escape the catch below.
   */
  onSelect(): unknown
  children: ReactNode
}) {
  // Awaiting inside the try covers both an action that throws at once and one that rejects later.
  const run = async () => {
    try {
      await onSelect()
    } catch (error) {
      // An AbortError means that the work was cancelled, so it passes without a notice.
      if ((error as Error).name !== 'AbortError') notices.error(errorText(error as Error))
    }
  }
  // React sends events up the component tree even when the menu is drawn elsewhere in the page, so
  // without stopPropagation a click on an entry would also reach the click handlers of the
  // components around the menu.
  return (
    <DropdownMenuItem
      variant={variant}
      disabled={disabled}
      onClick={(event) => event.stopPropagation()}
      onSelect={run}
    >
      {children}
    </DropdownMenuItem>
  )
}
