/**
 * Brazilian Portuguese text for writing a request to an agent, running quick tools and choosing a
 * run mode. composer covers the options attached to a request, and sendsTo names both the
 * {{agent}} and the {{mode}} that will handle it. With no agent set up, noAgent explains the
 * situation and useQuick offers the quick tools, which work without one. chips.change joins a
 * label and its value, so “Idioma” and “Português” give “Idioma: Português. Alterar”.
 */
export const composer = {
  add: 'Adicionar uma opção',
  settings: 'Opções',
  chips: {
    label: 'Opções deste pedido',
    change: '{{label}}: {{value}}. Alterar',
    remove: 'Remover {{label}}',
    choose: {
      length: 'Escolha uma duração',
      frame: 'Escolha um formato',
      language: 'Escolha um idioma',
      avatar: 'Escolha um apresentador',
      voice: 'Escolha uma voz',
      look: 'Escolha um estilo de legenda',
      blueprint: 'Escolha um modelo pronto',
      workflow: 'Escolha um fluxo de trabalho',
      series: 'Escolha uma série',
    },
    about: 'Cerca de {{length}}',
    original: 'Original',
    originalHint: 'Mantém o formato do seu material',
    series: 'Partir de uma série',
    script: {
      label: 'Roteiro',
      agent: 'O agente escreve',
      agentHint: 'A partir do que você pedir',
      mine: 'Eu escrevo',
      mineHint: 'O apresentador diz exatamente as suas palavras',
      change: 'Roteiro: {{value}}. Alterar',
    },
  },
  sends: 'Isto será enviado',
  sendsTo: 'Isto vai para {{agent}} no modo {{mode}}',
  blueprintsLabel: 'Modelos prontos para começar',
  workflows: 'Fluxos de trabalho',
  allWorkflows: 'Todos os fluxos de trabalho',
  noAgent: {
    desktop: 'Ainda não há um agente configurado neste computador.',
    web: 'Os agentes funcionam no app para computador.',
    guide: 'Configurar um agente',
    check: 'Verificar de novo',
    checking: 'Verificando…',
    quickHint: 'As ferramentas rápidas funcionam sem agente.',
    useQuick: 'Usar ferramentas rápidas',
  },
}

/**
 * tools, running and done share the keys blank, captions, transcribe, avatar, voiceover and music,
 * so one key finds a tool's title, progress text and completion text. A new tool therefore needs
 * an entry in each. notes covers only captions, transcribe and voiceover, and blank has no run
 * label, so code that reads those must allow for a missing entry. priced puts a cost after a
 * label: “Criar a música” with price “5” gives “Criar a música · 5”. stopped ends with the cause
 * passed as {{reason}}.
 */
export const quickTools = {
  heading: 'Ferramentas rápidas',
  intro: 'Uma tarefa, feita na hora. Sem precisar escrever um pedido.',
  introNoAgent: 'Uma tarefa, feita na hora. Elas funcionam sem agente.',
  label: 'Ferramentas rápidas',
  tools: {
    blank: {
      title: 'Projeto em branco',
      description: 'Uma linha do tempo vazia no formato que você escolher.',
    },
    captions: {
      title: 'Legendas',
      description: 'Coloque no vídeo as palavras faladas.',
      run: 'Adicionar legendas',
    },
    transcribe: {
      title: 'Transcrição',
      description: 'Transforme a fala em texto e edite por ele.',
      run: 'Transcrever',
    },
    avatar: {
      title: 'Apresentador',
      description: 'Uma pessoa na tela diz o seu roteiro.',
      run: 'Criar o vídeo',
    },
    voiceover: { title: 'Locução', description: 'Seu roteiro, lido em voz alta.', run: 'Criar a locução' },
    music: {
      title: 'Música',
      description: 'Uma música no estilo e na duração de que você precisa.',
      run: 'Criar a música',
    },
  },
  priced: '{{label}} · {{price}}',
  fields: {
    settings: 'Opções',
    runHint: 'Abre o editor e começa na hora',
    dropUnsupported: 'Isto não pode ser solto aqui. Escolha um arquivo de vídeo ou de áudio.',
    needsSpeech: 'Este arquivo não serve. Escolha um arquivo de vídeo ou de áudio com fala.',
    chooseClip: 'Escolher um arquivo',
    replaceClip: 'Escolher outro',
    presenter: 'Apresentador',
    voice: 'Voz',
    chooseVoice: 'Escolher uma voz',
    script: 'Roteiro',
    voiceoverPlaceholder: 'Escreva o que a voz diz…',
  },
  notes: {
    captions: 'Depois você pode alterar cada palavra e o estilo.',
    transcribe: 'Exclua palavras da transcrição para cortar o vídeo.',
    voiceover: 'A locução fica em uma faixa própria.',
  },
  running: {
    blank: 'Preparando o projeto…',
    captions: 'Adicionando legendas…',
    transcribe: 'Transcrevendo…',
    avatar: 'Criando o vídeo do apresentador…',
    voiceover: 'Criando a locução…',
    music: 'Criando a música…',
  },
  done: {
    blank: 'O projeto está pronto.',
    captions: 'As legendas estão no lugar.',
    transcribe: 'A transcrição está pronta.',
    avatar: 'O vídeo do apresentador está na linha do tempo.',
    voiceover: 'A locução está na linha do tempo.',
    music: 'A música está na linha do tempo.',
  },
  stopped: 'Parou antes de terminar: {{reason}}',
}

/**
 * The modes differ in when the user is asked: ask stops before every edit, import or spend, plan
 * waits for approval of the whole plan, and auto runs through but asks before deleting or
 * overwriting files. Full access removes that last question for the agent's own tools, which is
 * why auto has a second description. The setting and its confirmation both say that undo doesn't
 * cover direct file changes. The path in footer repeats account.settings and account.tabs.agents
 * from account.ts, so renaming either means editing footer too.
 */
export const runMode = {
  label: 'Modo de execução: {{mode}}',
  heading: 'Como é executado',
  ask: 'Perguntar',
  askDescription: 'Pergunta antes de cada edição, importação e gasto.',
  plan: 'Planejar',
  planDescription: 'Mostra o plano com os créditos necessários. Executa quando você aprova.',
  auto: 'Automático',
  autoDescription:
    'Executa do começo ao fim. As edições podem ser desfeitas; ainda pergunta antes de excluir ou sobrescrever seus arquivos.',
  autoFullAccessDescription:
    'Executa do começo ao fim com Acesso total: usa as próprias ferramentas sem perguntar, inclusive para excluir.',
  footer: 'Etapas pagas sempre pedem confirmação. O Acesso total fica em Configurações › Agentes.',
  fullAccess: 'Acesso total',
  fullAccessSettingDescription:
    'No modo Automático, o agente usa as próprias ferramentas sem perguntar, inclusive para excluir. Desfazer não cobre as alterações que ele fizer diretamente nos arquivos. Etapas pagas ainda pedem confirmação.',
  fullAccessConfirmTitle: 'Ativar o Acesso total?',
  fullAccessConfirmDescription:
    'O agente poderá executar comandos, alterar ou excluir arquivos e usar a rede ou os serviços conectados com a sua conta, sem perguntar. Desfazer na linha do tempo não cobre as alterações que ele fizer diretamente nos arquivos. Etapas pagas ainda pedem confirmação.',
  keepFullAccess: 'Usar também em novos chats',
  fullAccessConfirm: 'Ativar Acesso total',
  cancel: 'Cancelar',
  approveAndBuild: 'Aprovar e criar',
}

/**
 * Each property name becomes the top-level key for its strings.
 */
export default { composer, quickTools, runMode }
