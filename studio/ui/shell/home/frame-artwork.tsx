/*
 * Draws a project frame in its proportions, alone or above its name, size and frame rate. The
 * shape reaches the stylesheet as the custom property `--ratio`, so 1920 by 1080 gives about 1.78.
 * Screen readers skip the drawing, and the preview says the size in text.
 */
import type { CSSProperties } from 'react'
import type { TextIn } from '@/base/translate'
import { frameRateText } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import { aspectRatioLabel } from './frames'
import './frame-artwork.css'

interface FrameTemplate {
  id: TextIn<'projects.frames'>
  width: number
  height: number
  fps: number
}

type ArtworkProps = { template: Pick<FrameTemplate, 'width' | 'height'>; compact?: boolean }

/** An empty frame in its proportions, with grid, safe area and centre lines. */
export function ProjectFrameArtwork({ template: { width, height }, compact = false }: ArtworkProps) {
  const label = aspectRatioLabel(width, height)
  return (
    <div
      className="quobrix-frame-artwork"
      data-testid="project-frame-artwork"
      data-aspect-ratio={label}
      data-compact={compact || undefined}
      style={{ '--ratio': width / height } as CSSProperties}
      aria-hidden="true"
    >
      <span>{label}</span>
    </div>
  )
}

/**
 * The key holds the id and the size, so another template mounts the artwork anew, while a change
 * of `fps` alone keeps it.
 */
export function ProjectFramePreview({ template }: { template: FrameTemplate }) {
  const translate = useTranslate()
  const { id, width, height, fps } = template
  return (
    <section className="quobrix-frame-preview" aria-label={translate('projects.form.previewLabel')}>
      <div key={`${id} ${width} ${height}`}>
        <ProjectFrameArtwork template={template} />
      </div>
      <h3>{translate(`projects.frames.${id}`)}</h3>
      <p>
        {width}×{height} · {frameRateText(fps)}
      </p>
    </section>
  )
}
