/**
 * Texts for managing the AI models that run on the device: downloading, loading, unloading and
 * deleting them. Each model is presented by what it does for the user, with its technical name
 * left in the key; clip here is a model key and not a timeline clip. {{size}} follows the verb
 * directly, so it must include its unit, as in "Baixar 300 MB". Removing deletes the download,
 * while unloading has its own wording because it is a separate action.
 */
export default {
  localModels: {
    title: 'IA local',
    downloadingTitle: 'Baixando IA',
    description:
      'Estes modelos descrevem e encontram seu material neste dispositivo. Nada do que você edita sai dele.',
    models: {
      lfm: {
        label: 'Compreensão de vídeo',
        purpose: 'Descrições de quadros de amostra',
      },
      clip: {
        label: 'Busca visual',
        purpose: 'Encontre material relacionado',
      },
      minilm: {
        label: 'Busca de texto',
        purpose: 'Encontre descrições relacionadas',
      },
    },
    ready: 'Pronto',
    checking: 'Verificando…',
    download: 'Baixar {{size}}',
    remove: 'Excluir {{size}}',
    stop: 'Parar',
    hide: 'Continuar em segundo plano',
    done: 'Concluir',
    automatic: 'Descrever material novo automaticamente',
    loaded: 'Modelos carregados',
    unload: 'Descarregar {{name}}',
    unloadAll: 'Descarregar todos',
    states: {
      loading: 'Carregando',
      downloading: 'Baixando',
      preparing: 'Preparando',
      ready: 'Pronto',
      running: 'Em execução',
      error: 'Falhou',
    },
  },
}
