/**
 * Brazilian Portuguese texts for choosing how much the agent may do without asking: ask before
 * each edit, show a plan first, or run straight through. The automatic mode has two descriptions,
 * because full access drops the question before deleting. The wording carries the limits users
 * rely on: paid steps still ask for confirmation, and undo does not cover changes the agent makes
 * directly in files. These limits recur in several entries, so change them together.
 */
export default {
  runMode: {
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
  },
}
