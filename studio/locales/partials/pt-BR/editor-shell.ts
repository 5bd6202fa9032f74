/**
 * Brazilian Portuguese text for several editor areas, from shortcuts and 3D scenes to media
 * maintenance, joined by the default export. account and backgroundTasks also come from account.ts
 * and background-tasks.ts with different keys. Merging has to reach down to account.tabs, or the
 * keyboard tab would replace the others.
 */
const account = { tabs: { keyboard: 'Teclado' } }

/**
 * taken reports a conflict and replace resolves it: “Ctrl+B” and “Dividir” give “Ctrl+B já
 * pertence a “Dividir”.”
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'Buscar comandos e teclas',
      import: 'Importar predefinição…',
      importFailed: 'Não foi possível importar “{{name}}”',
      importFailedHint: 'Escolha um arquivo com atalhos de teclado em formato JSON.',
      resetAll: 'Redefinir tudo',
      groups: 'Grupos',
      all: 'Todos os comandos',
      noMatches: 'Nenhum comando corresponde.',
      pressKey: 'Pressione as novas teclas…',
      reset: 'Redefinir {{name}}',
      clear: 'Remover as teclas de {{name}}',
      taken: '{{keys}} já pertence a “{{name}}”.',
      replace: 'Substituir',
      keyboardHint:
        'Pressione uma tecla para encontrar o comando dela, ou um modificador para ver o que as teclas fazem com ele.',
      sections: {
        project: 'Projeto',
        view: 'Visualização',
        playback: 'Reprodução',
        tools: 'Ferramentas e linha do tempo',
        editing: 'Edição',
        markers: 'Marcadores e intervalo',
        keyframes: 'Quadros-chave',
      },
    },
  },
}

/**
 * readyNotAdded means the work finished but its result couldn't be added. neverReached says
 * nothing was charged, so it suits only work that didn't arrive.
 */
const backgroundTasks = {
  neverReached: 'Este trabalho não chegou à Quobrix, então nada foi cobrado.',
  readyTitle: '{{title}} está pronto',
  readyNotAdded: '{{title}} está pronto, mas não pôde ser adicionado',
  keepsTrying: 'A Quobrix continua tentando enquanto este projeto estiver aberto.',
  openProject: 'Abra o projeto dele para adicioná-lo.',
  savedToAssets: 'Salvo nas mídias deste projeto.',
}

/**
 * toneMapping, defaultLighting and shadowQuality keep a title beside their option names, so code
 * that lists the options must skip title. none is “Nenhum” for tone mapping but “Nenhuma” for
 * light, because the word agrees with the noun's gender.
 */
const editor = {
  emptyProject: { title: 'Comece a editar', addMedia: 'Adicionar mídia', addText: 'Adicionar texto' },
  panels: { layers: 'Camadas' },
  layerTree: { empty: 'Ainda não há camadas.' },
  canvasPanel: {
    controls: 'Controles',
    renameControl: 'Renomear {{name}}',
    scene3d: {
      title: 'Cena 3D',
      exposure: 'Exposição',
      toneMapping: {
        title: 'Mapeamento de tons',
        none: 'Nenhum',
        aces: 'ACES',
        agx: 'AgX',
        neutral: 'Neutro',
      },
      defaultLighting: { title: 'Luz', studio: 'Estúdio', none: 'Nenhuma' },
      shadowQuality: { title: 'Sombras', low: 'Baixa', medium: 'Média', high: 'Alta' },
      bloom: {
        title: 'Bloom',
        hint: 'As áreas claras da cena brilham.',
        intensity: 'Intensidade',
        threshold: 'Limiar',
        radius: 'Raio',
      },
      ambientOcclusion: {
        title: 'Oclusão',
        hint: 'Cantos e pontos de contato ficam mais escuros.',
        intensity: 'Intensidade',
        radius: 'Raio',
      },
    },
  },
}

/**
 * The outcome follows the action's label, so “Limpar caches” in partial reads “Limpar caches:
 * concluído em parte”.
 */
const settings = {
  maintenance: {
    title: 'Manutenção de mídia',
    clearCaches: 'Limpar caches',
    clearProxies: 'Excluir proxies',
    regenerateThumbnails: 'Refazer miniaturas',
    success: '{{action}}: concluído',
    partial: '{{action}}: concluído em parte',
    failure: '{{action}}: falhou',
  },
}

const player = { outputLevel: 'Nível de saída' }

const timeline = { trackHeader: { level: 'Nível', resetWidth: 'Redefinir a largura' } }

export default { account, projects, backgroundTasks, editor, settings, player, timeline }
