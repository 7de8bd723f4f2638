// The agents that the program can work with, and the command that installs each on Debian.
export const agentPrograms = [
  { name: 'Claude Code', command: 'sudo npm install -g @anthropic-ai/claude-code' },
  { name: 'Codex', command: 'sudo npm install -g @openai/codex' },
  { name: 'Gemini CLI', command: 'sudo npm install -g @google/gemini-cli' },
]
