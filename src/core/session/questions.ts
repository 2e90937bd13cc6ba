import { sameRestaurant } from "./sameRestaurant";

/**
 * For what is asked again and again. Each question gets a test for its answer: false when a later question was answered
 * before it, or when another restaurant has signed in meanwhile.
 */
export function createQuestions(): () => () => boolean {
  let asked = 0;
  let answered = 0;

  return () => {
    const number = ++asked;
    const isHere = sameRestaurant();

    return () => {
      if (number < answered || !isHere()) return false;
      answered = number;
      return true;
    };
  };
}
