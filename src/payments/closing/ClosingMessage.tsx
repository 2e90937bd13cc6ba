export const ClosingMessage = ({ text }: { text: string }) =>
  text ? (
    <p role="alert" className="mt-3 rounded-md bg-error/10 p-3 text-center text-sm font-medium text-error">
      {text}
    </p>
  ) : null;
