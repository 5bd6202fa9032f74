export const changelog = { initialRelease: 'Primera versión' }

export default { changelog }
