/** The button takes no second press until its work has ended, however it does. Hands the outcome on. */
export async function disableWhilePending<Result>(button: HTMLButtonElement, work: Promise<Result>): Promise<Result> {
  button.disabled = true;
  try {
    return await work;
  } finally {
    button.disabled = false;
  }
}
