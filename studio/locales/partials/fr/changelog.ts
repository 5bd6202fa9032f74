export const changelog = { initialRelease: 'Première version' }

export default { changelog }
