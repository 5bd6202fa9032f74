export interface SelfHostedSource {
  type: 'self-hosted'
  /** None where the files can't be had: such a family is drawn by its fallback and isn't offered. */
  faces: readonly SelfHostedFace[]
  /** Of the files. */
  license?: FontLicense
}

/** Faces of one weight and style with several files share out the letters among them. */
interface SelfHostedFace {
  path: string
  weight: number
  style?: 'italic'
  /** `woff2` when absent. */
  format?: 'woff'
  /** The width that a file with a width axis is held at, percent. */
  stretch?: number
}

interface FontLicense {
  spdxId: string
  copyright: string
  licensePath: string
  sourceUrl: string
  /** As the files' makers or packagers number it. */
  revision: string
}

const HUBOT_SANS_LICENSE: FontLicense = {
  spdxId: 'OFL-1.1',
  copyright: 'Copyright 2021 The Hubot Sans Project Authors, with Reserved Font Name "Hubot"',
  licensePath: '/fonts/hubot-sans/OFL.txt',
  sourceUrl: 'https://github.com/github/hubot-sans',
  revision: 'v5',
}

/** The families whose files come with the studio's page. */
export const SELF_HOSTED_FAMILIES: Readonly<Record<string, SelfHostedSource>> = {
  'Hubot Sans': {
    type: 'self-hosted',
    faces: [...hubotSansFaces(400), ...hubotSansFaces(900)],
    license: HUBOT_SANS_LICENSE,
  },
  'Hubot Sans Condensed': {
    type: 'self-hosted',
    faces: hubotSansFaces(900, 75),
    license: HUBOT_SANS_LICENSE,
  },
  Junicode: {
    type: 'self-hosted',
    faces: [
      { path: '/fonts/junicode/Junicode-Regular.woff2', weight: 400 },
      { path: '/fonts/junicode/Junicode-Italic.woff2', weight: 400, style: 'italic' },
    ],
    license: {
      spdxId: 'OFL-1.1',
      copyright: 'Copyright 1998-2022 Peter S. Baker',
      licensePath: '/fonts/junicode/OFL.txt',
      sourceUrl: 'https://github.com/psb1558/Junicode-font',
      revision: '2+git20230104',
    },
  },
  'Ostrich Sans': {
    type: 'self-hosted',
    faces: [{ path: '/fonts/ostrich-sans/ostrich-sans-black.woff', weight: 900, format: 'woff' }],
    license: {
      spdxId: 'OFL-1.1',
      copyright: 'Copyright 2011 Tyler Finck, with Reserved Font Name "Ostrich Sans"',
      licensePath: '/fonts/ostrich-sans/OFL.txt',
      sourceUrl: 'https://github.com/theleagueof/ostrich-sans',
      revision: 'v13',
    },
  },
  Blackout: {
    type: 'self-hosted',
    faces: [{ path: '/fonts/blackout/blackout-midnight.woff', weight: 900, format: 'woff' }],
    license: {
      spdxId: 'OFL-1.1',
      copyright: 'Copyright 2012 Tyler Finck, with Reserved Font Name "Blackout"',
      licensePath: '/fonts/blackout/OFL.txt',
      sourceUrl: 'https://github.com/theleagueof/blackout',
      revision: 'v1',
    },
  },
  Feroniapi: { type: 'self-hosted', faces: [] },
}

/** One file holds all weights and widths of its letters; the descriptors pick one. */
function hubotSansFaces(weight: number, stretch?: number): SelfHostedFace[] {
  return ['latin', 'latin-ext', 'vietnamese'].map((letters) => ({
    path: `/fonts/hubot-sans/HubotSans-${letters}.woff2`,
    weight,
    ...(stretch !== undefined && { stretch }),
  }))
}
