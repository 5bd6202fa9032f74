export const changelog = { initialRelease: 'Primeira versão' }

export default { changelog }
