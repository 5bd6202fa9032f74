export const changelog = { initialRelease: 'Initial release' }

export default { changelog }
