import { execPromise } from './execPromise';

/** The user may need a while to type the password. */
const PROMPT_MS = 10 * 60_000;

// `quoted form of` escapes each argument, because `do shell script` runs a shell.
const MAC_SCRIPT = `on run argv
  set command to ""
  repeat with part in argv
    set command to command & quoted form of (part as text) & " "
  end repeat
  return do shell script command with prompt "Quorvex ZODE" with administrator privileges
end run`;

const WINDOWS_SCRIPT = `$program, $rest = $args
$quoted = @($rest | ForEach-Object { '"' + $_ + '"' })
exit (Start-Process $program -ArgumentList $quoted -Verb RunAs -WindowStyle Hidden -Wait -PassThru).ExitCode`;

/** Runs a program as administrator, after the system's password prompt. */
export function sudoExecPromise(program: string, args: readonly string[]): Promise<string> {
  const command = [program, ...args];
  switch (process.platform) {
    case 'darwin':
      return execPromise('osascript', ['-e', MAC_SCRIPT, ...command], PROMPT_MS);
    case 'win32':
      return execPromise(
        'powershell',
        ['-NoProfile', '-Command', `& {${WINDOWS_SCRIPT}}`, ...command.map(asLiteral)],
        PROMPT_MS,
      );
    default:
      return execPromise('pkexec', command, PROMPT_MS);
  }
}

/** Quotes a text for PowerShell, so that names such as $HOME in it are not replaced by their values. */
const asLiteral = (word: string) => `'${word.replaceAll("'", "''")}'`;
