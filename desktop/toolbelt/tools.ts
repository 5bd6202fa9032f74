export type ToolPlatform = 'darwin-arm64' | 'darwin-x64'

/** One file that was published, and is taken only when it is exactly that file. */
export interface ToolRelease {
  url: string
  /** 64 lower-case hexadecimal digits. */
  sha256: string
  maxBytes: number
  unpack: 'none' | 'gzip' | 'tar.gz'
  /** Installed file name to its path inside the archive; a single file without an archive. */
  files: Readonly<Record<string, string>>
}

export interface PinnedTool {
  id: string
  /** For people. */
  purpose: string
  version: string
  /** SPDX. */
  licence: string
  /** Where it is published. */
  source: string
  /** Downloaded on first use, or inside the app. */
  delivery: 'fetched' | 'bundled'
  /** Without one the person's own installation serves. */
  downloads?: Partial<Record<ToolPlatform, ToolRelease>>
  executables: readonly string[]
  /** A quick call, and what its first line looks like. */
  health?: { args: readonly string[]; expect: RegExp }
}

export const TOOLS: readonly PinnedTool[] = [
  {
    id: 'yt-dlp',
    purpose: 'downloads video and audio from links (quobrix fetch)',
    version: '2026.08.19',
    licence: 'Unlicense',
    source: 'https://github.com/yt-dlp/yt-dlp',
    delivery: 'fetched',
    executables: ['yt-dlp'],
    health: { args: ['--version'], expect: /^2026\.08\.19\b/ },
  },
  {
    id: 'uv',
    purpose: 'Python and its packages for scripts, project-local',
    version: '0.12.22',
    licence: 'MIT OR Apache-2.0',
    source: 'https://github.com/astral-sh/uv',
    delivery: 'fetched',
    executables: ['uv', 'uvx'],
    health: { args: ['--version'], expect: /^uv 0\.12\.22\b/ },
  },
  {
    id: 'ffmpeg',
    purpose: 'converts, cuts and inspects video and audio (ffmpeg, ffprobe)',
    version: '9.0.2',
    licence: 'LGPL-2.1-or-later',
    source: 'https://ffmpeg.org',
    delivery: 'bundled',
    executables: ['ffmpeg', 'ffprobe'],
    health: { args: ['-hide_banner', '-version'], expect: /^ffmpeg version 9\.0\.2\b/ },
  },
  {
    id: 'whisper.cpp',
    purpose: 'transcribes speech on this Mac (whisper-cli, with whisper-model)',
    version: '1.9.4',
    licence: 'MIT',
    source: 'https://github.com/ggml-org/whisper.cpp',
    delivery: 'bundled',
    executables: ['whisper-cli'],
    health: { args: ['--help'], expect: /usage/i },
  },
  {
    id: 'whisper-model',
    purpose: "whisper-cli's multilingual base speech model (quobrix toolbelt path whisper-model)",
    version: 'base',
    licence: 'MIT',
    source: 'https://github.com/ggml-org/whisper.cpp',
    delivery: 'fetched',
    executables: [],
  },
]

/** By its id, or by one of its executables. */
export function findTool(name: string, tools: readonly PinnedTool[] = TOOLS): PinnedTool | undefined {
  return tools.find(({ id, executables }) => id === name || executables.includes(name))
}

export function currentPlatform(): ToolPlatform | undefined {
  if (process.platform !== 'darwin') return undefined
  return process.arch === 'arm64' || process.arch === 'x64' ? `darwin-${process.arch}` : undefined
}
