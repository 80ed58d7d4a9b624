export async function disableWhilePending<Result>(button: HTMLButtonElement, work: Promise<Result>): Promise<Result> {
  button.disabled = true;
  try {
    return await work;
  } finally {
    button.disabled = false;
  }
}
